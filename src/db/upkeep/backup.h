#pragma once

#include <QString>

#include <optional>

/// Returns how many backups the open database's settings say to keep; 0 means all.
int MaxFilesSetting();

struct BackupOptions {
    /// Empty means the open database.
    QString database = {};
    /// Empty means `GetBackupFileName`.
    QString target = {};
    /// The user may choose another target.
    bool showDialog = false;
    /// Skips all pauses, because the program is ending.
    bool endApp = false;
    /// The user may put an older backup in place when the end of the program meets a damaged
    /// database.
    bool mayRestore = true;
    /// Is shown after the copy is made.
    QString remark = {};
    /// By default `MaxFilesSetting`.
    std::optional<int> maxFiles = {};
};
/// Copies a database, open or not, and returns whether it succeeded. A failure is reported and
/// leaves an older backup of that name intact. The only files that it replaces or deletes are older
/// backups of the same database, and what the user has chosen in the dialog.
/// While a database on a server is open, the server makes the backup (serverbackup.h).
bool DoBackup(const BackupOptions& options = {});

/// Asks for a backup and puts it in place of the open database, which is kept beside it as ".bak"
/// until the administrator deletes it. After a failure, which is reported, the old database is
/// reopened. For a server see serverbackup.h.
void RestoreBackup();
/// Reports that a database is damaged, and offers to put a backup from the folder in its place.
/// Returns whether that was done. Then the database is closed. An empty folder stands for
/// `GetBackupFolder`, which is unknown when the database can't be opened.
bool OfferRestore(const QString& database, const QString& problem, const QString& folder = {});
