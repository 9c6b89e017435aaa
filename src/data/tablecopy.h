#pragma once

#include <QString>
#include <QStringList>

#include <functional>

class Connection;

// These copy a table from one open database into another. They throw when a file can't be read or
// written.

/// Creates the table with the types, defaults and nullability of its columns and with its counter
/// where it stands, but without rows and indexes.
void CopyTableDeclaration(Connection& from, Connection& to, const QString& table,
                          const std::function<bool(const QString& column)>& isLeftOut);

/// Copies the rows with their keys into the table that `CopyTableDeclaration` has created. A text
/// that is too long for its column is cut, an invalid date becomes Null, and a row that is refused
/// even then is left out. Returns the number of rows with such a loss. `progress` must not run the
/// event loop.
qint64 CopyTableRows(Connection& from, Connection& to, const QString& table,
                     const std::function<void(int percent)>& progress);
