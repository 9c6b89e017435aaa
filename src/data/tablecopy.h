#pragma once

#include <QString>
#include <QStringList>

#include <functional>

class Connection;

// These copy a table from one open database into another. They throw when a file refuses.

/// Creates the table with the types, defaults and nullability of its columns and with its counter
/// where it stands, but without rows and indexes.
void CopyTableDeclaration(Connection& from, Connection& to, const QString& table,
                          const std::function<bool(const QString& column)>& isLeftOut);

/// Copies the rows with their keys into the table that `CopyTableDeclaration` made. A text that is
/// too long for its column is cut, a value that is no date is emptied in a date column, and a row
/// that is refused even so is left out. Returns the number of rows that met one of these fates.
/// `progress` must not run the event loop.
qint64 CopyTableRows(Connection& from, Connection& to, const QString& table,
                     const std::function<void(int percent)>& progress);
