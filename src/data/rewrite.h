#pragma once

#include "data/declaration.h"

#include <QByteArrayList>

class Database;

// These make changes that ALTER TABLE can't make. The caller must have begun a transaction.

/// Drops the indexes that contain the column, or all indexes of the table when `column` is empty.
/// Returns the statements that create them again.
QByteArrayList TakeIndexes(const QString& table, const QString& column, Database& database);

/// Rows that are older than a column have no stored value in it, and SQLite returns the present
/// default for them. This writes that value into the rows, so that the default can be changed.
void WriteOutDefault(const QString& table, const ColumnDeclaration& column, Database& database);

/// Changes the declaration of a table by replacing the SQL that SQLite stores, so that no row is
/// rewritten. Tables of other programs are rebuilt, since their SQL has another form.
void Redeclare(const TableDeclaration& before, const TableDeclaration& after, Database& database);

/// Creates a table again as it is now declared, with its rows, keys, counter and indexes. Checks
/// and foreign keys of other programs are lost, since the declaration can't contain them.
void Rebuild(TableDeclaration table, Database& database);

/// The old and the new name of an index in the file.
struct IndexRenaming {
    QString from;
    QString to;
};
/// Renames a column and its indexes in the SQL that SQLite stores, so that no row is rewritten.
void RenameInPlace(TableDeclaration table, const QString& column, const QString& newName,
                   const std::vector<IndexRenaming>& indexes, Database& database);

/// Changes the declaration of a column and converts its values from `oldType`, an ADO type. Only
/// the indexes of that column are built again. Throws when a value doesn't fit, but for those of
/// the rows `emptied`, which lose it first.
void RetypeInPlace(TableDeclaration table, const ColumnDeclaration& column, int oldType,
                   Database& database, const std::vector<qint64>& emptied = {});
