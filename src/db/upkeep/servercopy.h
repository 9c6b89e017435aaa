#pragma once

#include <QStringList>

#include <functional>

class Connection;

// These copy a table of the open database, which lies on a server, into a file. The caller holds a
// transaction of the file. They throw when either side fails.

/// Creates the table with the file's types, and with a key unless it holds the settings. Returns
/// the columns that were left out because the file has no type for them.
QStringList CopyServerTableDeclaration(Connection& target, const QString& table);

/// Copies the rows with their keys. Returns the number of rows that the file refused.
qint64 CopyServerTableRows(Connection& target, const QString& table,
                           const std::function<void(int percent)>& progress);
