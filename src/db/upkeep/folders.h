#pragma once

#include <QString>

// Where this database's backups and documents belong. No folder is made here, and none needs to
// exist.

/// Returns the folder that is used while the setting "BackupFolder", "DocumentsFolder" or
/// "TemplatesFolder" is missing.
QString GetDefaultFolder(const QString& setting);

QString GetBackupFolder();
/// Where the next backup goes: its name is worked out by a formula of the settings. Empty when that
/// gives none. Needs the open database.
QString GetBackupFileName();
/// Returns the file name that a formula gives now, or an empty text when it gives none.
QString BackupNameOf(const QString& formula);

/// With a "/" at the end.
QString GetTemplatesFolder();
QString GetDocumentsFolder();
