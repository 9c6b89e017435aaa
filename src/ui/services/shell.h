#pragma once

#include <QString>
#include <QStringList>

struct ShellOptions {
    bool foldersAllowed = true;
    /// Shows a message box when the file is missing, otherwise a text in the status bar.
    bool messageBox = true;
    QString messageTitle = {};
    double seconds = 0;  ///< How long to wait for the other program to appear.
};

/// Opens a document or folder with the program that the desktop uses for it. Never starts the file
/// itself, so the path may come from a record or from a stranger's database. Relative names are
/// looked for in the data folder. If that fails, informs the user and returns false; that there is
/// no such program may turn out only after the return.
bool OpenFileInShell(const QString& path, const ShellOptions& options = {});

/// Like `OpenFileInShell`, but also starts programs, with the parameters that follow " /". Only for
/// what an administrator has stored for a menu item or button, and only when somebody presses it.
bool RunStoredCommand(const QString& command, const ShellOptions& options = {});

/// Opens a web page, a new message to a "mailto:" address, or a call. Refuses addresses that could
/// start any other program. One of a file is opened as a document.
bool OpenAddress(const QString& address);

/// Opens a file as plain text, whatever its kind.
bool OpenAsText(const QString& path);

/// Passes the arguments to the program unchanged, without a shell.
bool StartProgram(const QString& program, const QStringList& arguments = {});
