#pragma once

#include <QString>

class QWidget;

struct FileDialog {
    QString title;
    /// A path, or a name in the initial folder.
    QString fileName = {};
    /// "text|mask|text|mask"; masks of one text are joined by ";". Letter case does not count.
    QString filter = {};
    int filterIndex = 1;  ///< From 1.
    /// Empty: the folder last used.
    QString initialFolder = {};
    /// Has the focus before and after.
    QWidget* focusControl = nullptr;
    bool thumbnails = false;
    /// Off where a file may be named to be opened that is not there yet.
    bool confirmOverwrite = true;
};

// Paths are empty when the user cancels.

QString ShowDialogOpen(const FileDialog& dialog);
QString ShowDialogSave(const FileDialog& dialog);
/// Without a "/" at the end.
QString BrowseForFolder(const QString& title);

/// A colour number, -1 when the user cancels.
int ShowDialogColor(const QString& title);
