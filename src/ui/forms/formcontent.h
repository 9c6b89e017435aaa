#pragma once

#include "util/machine/regstore.h"

#include <QString>
#include <QWidget>

/// What a dialog's boxes hold, as one text: "name=value" a line.
QString FormContentText(const QWidget& window);
/// Controls that the text does not name stay as they are.
void SetFormContent(const QWidget& window, const QString& text);

/// Where a dialog's contents are remembered.
struct ContentMemory {
    QString key = {};  ///< Empty: the window's name and ".Content".
    RegPlace place = {};
    QString defaultValue = {};  ///< Read when nothing is stored.
};
void LoadFormContent(const QWidget& window, const ContentMemory& memory = {});
/// False when it could not be written.
bool SaveFormContent(const QWidget& window, const ContentMemory& memory = {});
