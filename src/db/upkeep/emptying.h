#pragma once

#include <QStringList>

class Connection;

/// Deletes all rows of the tables, and the filters that users kept for them. With the users go
/// their access rules. The caller holds the transaction. Throws an error that names the tables
/// which could not be emptied.
void EmptyTables(Connection& connection, const QStringList& tables);
