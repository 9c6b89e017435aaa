#pragma once

#include <QString>
#include <QStringList>

struct ShellOptions {
    bool foldersAllowed = true;
    /// Tells in a box, else in the status line, that there is no such file.
    bool messageBox = true;
    QString messageTitle = {};
    double seconds = 0;  ///< To wait until the other program shows.
};

/// Opens a file or folder with the program that the desktop has for it; a relative name is taken
/// in the data folder. False when there is none, which the user was told.
bool OpenFileInShell(const QString& path, const ShellOptions& options = {});

/// Opens a web address, or a new message to a "mailto:" address.
bool OpenAddress(const QString& address);

/// Opens a file as plain text, whatever its kind.
bool OpenAsText(const QString& path);

/// The arguments go to the program as they are: no shell reads them.
bool StartProgram(const QString& program, const QStringList& arguments = {});
