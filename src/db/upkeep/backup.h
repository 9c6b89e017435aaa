#pragma once

#include <QString>

#include <optional>

/// How many backups the folder keeps, 0 for all, as the settings of the open database say.
int MaxFilesSetting();

struct BackupOptions {
    /// Empty: the open database.
    QString database = {};
    /// Empty: `GetBackupFileName`.
    QString target = {};
    /// The user may choose another target.
    bool showDialog = false;
    /// The program is ending: no waits.
    bool endApp = false;
    /// By default `MaxFilesSetting`.
    std::optional<int> maxFiles = {};
};
/// Copies a database, open or not. Tells the user what went wrong; an older backup of that name is
/// then as it was. Of the other files in the folder only older backups are ever deleted.
bool DoBackup(const BackupOptions& options = {});

/// The user chooses a backup, which takes the place of the open database; the old file stays beside
/// it as ".bak". Whatever fails is told, and the old database is opened again.
void RestoreBackup();
