#pragma once

#include <QString>

class QWidget;

struct FileDialog {
    QString title;
    /// A path, or the name of a file in the initial folder.
    QString fileName = {};
    /// Has the form "text|mask|text|mask". ";" separates several masks of one text. Letter case is
    /// ignored.
    QString filter = {};
    int filterIndex = 1;  ///< Counts from 1.
    /// Empty for the folder that was used last.
    QString initialFolder = {};
    /// The control that gets the focus back when the dialog is closed.
    QWidget* focusControl = nullptr;
    bool thumbnails = false;
    /// Whether choosing an existing file needs a confirmation. Set it to false when the file is not
    /// overwritten at once.
    bool confirmOverwrite = true;
};

// Paths are empty when the user cancels.

QString ShowDialogOpen(const FileDialog& dialog);
QString ShowDialogSave(const FileDialog& dialog);
/// Returns the path without a "/" at the end.
QString BrowseForFolder(const QString& title);

/// Returns a colour number, or -1 when the user cancels.
int ShowDialogColor(const QString& title);
