#pragma once

#include <QString>

// SQL Server's statements for backups. They are sent untranslated and outside a transaction. `file`
// is a path on the server's machine; a bare name lies in the server's own backup folder.

/// Makes a full backup, which replaces whatever the file held.
QString BackupDatabaseSql(const QString& database, const QString& file);
/// Creates the database or overwrites it. It fails while any connection uses that database.
QString RestoreDatabaseSql(const QString& database, const QString& file);
