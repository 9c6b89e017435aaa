#pragma once

#include <QMessageBox>
#include <QString>

struct MsgBoxText {
    QString text;
    QString title = {};  ///< Empty for the program's name.
    QMessageBox::Icon icon = QMessageBox::Information;
    QMessageBox::StandardButtons buttons = QMessageBox::Ok;
    /// The button that Enter presses. By default it is the one that accepts.
    QMessageBox::StandardButton defaultButton = QMessageBox::NoButton;
};

/// Shows the box and returns the button that closed it. Esc and the close button return Cancel, or
/// No if there is no Cancel, or the only button.
QMessageBox::StandardButton MsgBox(const MsgBoxText& box);

/// Asks with a button for each answer, the first of which Enter presses, and one to cancel. Returns
/// the index of the answer, or -1.
int MsgBoxOfAnswers(const QString& question, const QStringList& answers);

/// Sets the text of the Cancel button for the next box only, and removes its close button. Esc
/// still returns Cancel.
void InstallMsgBoxHook(const QString& cancelText);
