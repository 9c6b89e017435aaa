#pragma once

#include <QMessageBox>
#include <QString>

struct MsgBoxText {
    QString text;
    QString title = {};  ///< Empty: the program's.
    QMessageBox::Icon icon = QMessageBox::Information;
    QMessageBox::StandardButtons buttons = QMessageBox::Ok;
    /// Pressed by Enter. None: the one that goes on.
    QMessageBox::StandardButton defaultButton = QMessageBox::NoButton;
};

/// The button that closed the box. Esc and the close button give Cancel, the only button, or No
/// where there is no Cancel.
QMessageBox::StandardButton MsgBox(const MsgBoxText& box);

/// For the next box only: its Cancel button has this text, and there is no close button. Esc gives
/// Cancel as ever.
void InstallMsgBoxHook(const QString& cancelText);
