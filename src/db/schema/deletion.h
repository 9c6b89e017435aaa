#pragma once

#include <QString>
#include <QStringList>

/// Drops a table or view with all that the settings say of it: its own and users' settings, its
/// place among tabs and sub-tables, formulas that read it. False when it could not be dropped;
/// nothing has changed then.
bool DeleteDbTable(const QString& table);
/// True when all of them are gone.
bool DeleteDbTables(const QStringList& tables);

/// The user chooses a table or view, confirms, and it is gone.
void DeleteTableCommand();
