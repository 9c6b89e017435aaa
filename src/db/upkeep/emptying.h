#pragma once

#include <QString>
#include <QStringList>

class Connection;

/// Deletes all rows of the tables, and the filters that users kept for them. With the users go
/// their access rules. The caller holds the transaction. Throws an error that names the tables
/// which could not be emptied.
void EmptyTables(Connection& connection, const QStringList& tables);

/// Deletes the users' filters in the settings that the SQL condition selects, since they name
/// records. Searches that are empty stay.
void ForgetFilters(Connection& connection, const QString& condition);

/// Deletes the default values that were chosen from the rows of these tables, such as a city.
void DeleteDefaultsFrom(Connection& connection, const QStringList& tables);

/// Takes the practice's own details out of the global constants. Their names stay, so that a
/// document can tell which of them it needs.
void EmptyConstants(Connection& connection);
