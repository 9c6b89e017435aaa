#pragma once

#include "util/machine/regstore.h"

#include <QString>
#include <QWidget>

/// Returns the values of a dialog's controls as one text, with a line "name=value" for each.
QString FormContentText(const QWidget& window);
/// Sets the values. Controls that the text does not contain stay unchanged.
void SetFormContent(const QWidget& window, const QString& text);

/// The place where the values of a dialog are stored.
struct ContentMemory {
    QString key = {};  ///< Empty for the window's name and ".Content".
    RegPlace place = {};
    QString defaultValue = {};  ///< Used when nothing is stored.
};
void LoadFormContent(const QWidget& window, const ContentMemory& memory = {});
/// Returns false when the values could not be stored.
bool SaveFormContent(const QWidget& window, const ContentMemory& memory = {});
