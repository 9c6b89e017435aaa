#pragma once

#include "db/settings/formulatext.h"

#include <QString>

// The folders for this database's backups and documents. These functions neither create them nor
// check that they exist.

/// Returns the folder that is used while the setting "BackupFolder", "DocumentsFolder" or
/// "TemplatesFolder" is missing.
QString GetDefaultFolder(const QString& setting);

/// For a server on another machine it is a folder there, written as it was stored. For every server
/// an empty text stands for its own backup folder.
QString GetBackupFolder();
/// Returns what the user must be told when the stored folder is one of an older version's system,
/// such as "D:\Backups". Backups then go to the default folder. Otherwise returns an empty text.
QString RefuseStoredBackupFolder();
/// Returns the path of the next backup, computed by a formula in the open database's settings, or
/// an empty text when the formula gives none. Without such a setting it tells the database and the
/// day.
QString GetBackupFileName();
/// Returns the file name that a formula gives now, or an empty text when it gives none.
QString BackupNameOf(const FormulaText& formula);

/// The result ends in "/".
QString GetTemplatesFolder();
QString GetDocumentsFolder();
