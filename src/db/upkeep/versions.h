#pragma once

#include "util/product.h"

#include <QString>
#include <QStringList>

// The two checks return whether this program may use the database that was just opened. If not,
// they show why, and the caller closes it.

/// Checks that the database has the required tables and belongs to this program. The first program
/// to open a database becomes its owner.
bool CheckAppTitle(const QStringList& requiredTables);
/// Returns false when a newer version has used the database. The program must then end instead of
/// trying again.
bool CheckAppVersion(const QString& running = ProductVersion);

/// Returns why a database with these tables is not one of this program, or an empty text when it
/// is. `owner` is its setting `AppTitle`.
QString RefuseOwner(const QString& path, const QStringList& tables, const QString& owner,
                    const QStringList& requiredTables);
/// Lets this version open a closed database that only older programs have used. Some of them had
/// higher numbers.
void ForgetHigherVersion(const QString& path);

/// Throws when the two checks above would refuse the file. Does not write to it.
void RequireOpenable(const QString& path, const QStringList& requiredTables);

/// Shows the file's size in the status bar, or the server's name.
void UpdateDatabaseSize();
