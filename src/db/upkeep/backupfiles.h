#pragma once

#include <QFileInfoList>
#include <QString>

// Which backups in a folder belong to which database. Only files are meant here; a server names and
// replaces its backups itself.

/// Returns where the next backup of a database goes that nobody is asked about. It is the wanted
/// path, or "… (2).mdb" and so on when another file has that name. Only a backup that the program
/// made of this very file is replaced, and not after a restore.
QString PathForBackup(const QString& database, const QString& wanted);

/// Returns why a backup may not replace the file that the user has chosen, or an empty text.
QString RefuseBackupOver(const QString& chosen, const QString& database);

/// Returns the older backups in the folder of a new one that have names of the same form, the
/// oldest first. Those of other databases are none, nor are files that people have named.
QFileInfoList OlderBackups(const QString& newest);

/// Returns what to ask before the backup takes the place of the database, or an empty text when it
/// was made of that very file.
QString QuestionBeforeRestore(const QString& backup, const QString& database);

/// Returns the latest backup in the folder that may belong to the database, or an empty text. One
/// that was made of the database in another place comes last.
QString NewestBackup(const QString& folder, const QString& database);

/// Says which database and which moment a backup holds.
QString DescribeBackup(const QString& backup);
