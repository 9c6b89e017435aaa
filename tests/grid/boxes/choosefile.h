#pragma once

#include "ui/user.h"

#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>

/// Runs `action` and chooses the file in the dialog that it opens. `meanwhile` happens while the
/// dialog is open. Returns whether one opened.
inline bool ChooseFile(
    const std::function<void()>& action, const QString& path,
    const std::function<void()>& meanwhile = [] {}) {
    bool opened = false;
    RunProgram({action, meanwhile, [&] {
                    auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
                    opened = dialog;
                    if (!dialog)
                        return;
                    dialog->findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))->setText(path);
                    static_cast<QDialog*>(dialog)->accept();
                }});
    return opened;
}
