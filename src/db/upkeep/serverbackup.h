#pragma once

#include <QString>

// Backups of a database on a server, which writes and reads the files itself. `DoBackup` and
// `RestoreBackup` come here.

/// Has the server write a backup to `target`, with ".bak" in the place of ".mdb". With `askName`
/// the user may change the file's name. Returns the path that was written, or an empty text after
/// Cancel or a failure, which is shown in a box, or without `askName` in the status bar.
QString BackUpOnServer(const QString& database, const QString& target, bool askName);

/// Asks for a backup and restores the database that the file is named after, without the day behind
/// its name. It offers to open that database; the open one is closed for that time and opened
/// again. `title` is that of the boxes.
void RestoreOnServer(const QString& title);
