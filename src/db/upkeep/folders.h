#pragma once

#include <QString>

// Where this database's backups and documents belong. No folder is made here, and none needs to
// exist.

QString GetBackupFolder();
/// Where the next backup goes: its name is worked out by a formula of the settings. Empty when that
/// gives none. Needs the open database.
QString GetBackupFileName();

/// With a "/" at the end.
QString GetTemplatesFolder();
QString GetDocumentsFolder();
