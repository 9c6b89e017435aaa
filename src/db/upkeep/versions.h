#pragma once

#include "util/product.h"

#include <QString>
#include <QStringList>

// Whether this program may work with the database that was just opened. Both tell the user why not;
// the caller then closes it.

/// A database belongs to the first program that opens it, and has the tables that it can't do
/// without.
bool CheckAppTitle(const QStringList& requiredTables);
/// False when a higher version has used it: the program must end then, so as not to be tried again
/// and again.
bool CheckAppVersion(const QString& running = ProductVersion);

/// Throws when the two checks above would refuse the file. Does not write to it.
void RequireOpenable(const QString& path, const QStringList& requiredTables);

/// Shows it in the status bar; of a server its name.
void UpdateDatabaseSize();
