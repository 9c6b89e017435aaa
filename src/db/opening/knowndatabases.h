#pragma once

#include <QString>
#include <QStringList>

// The databases that have been used on this machine.

/// Returns the database to open when none is named: the last one used, else the demonstration.
QString GetDatabasePath();
/// Returns the path of the demonstration database, whether or not it exists.
QString GetDemoDatabasePath();

/// Returns the databases opened before that still exist, the most recent first.
QStringList GetDbList();
void RememberDatabase(const QString& path);
