#pragma once

#include "data/declaration.h"

#include <QByteArrayList>

class Database;

// Changes that ALTER TABLE can't make. The caller holds the transaction.

/// Drops the indexes that the column belongs to, or all of the table when it is empty, and returns
/// the statements that make them.
QByteArrayList TakeIndexes(const QString& table, const QString& column, Database& database);

/// Rows that are older than their column lack its value, and answer whatever its default is at the
/// moment. This writes the value into them, so that the default may change.
void WriteOutDefault(const QString& table, const ColumnDeclaration& column, Database& database);

/// Edits the declaration of a table in the stored text, so that no row is touched. Tables that
/// another program made have a text that is not ours to edit, and are written anew.
void Redeclare(const TableDeclaration& before, const TableDeclaration& after, Database& database);

/// Writes a table anew as it is declared now, with its rows, keys, counter and indexes. What the
/// dialect can't say (checks and foreign keys of another program) is not carried over.
void Rebuild(TableDeclaration table, Database& database);

/// The names that an index has in the file, before and after.
struct IndexRenaming {
    QString from;
    QString to;
};
/// Renames a column and indexes in the stored texts, so that no row is touched.
void RenameInPlace(TableDeclaration table, const QString& column, const QString& newName,
                   const std::vector<IndexRenaming>& indexes, Database& database);

/// Declares one column anew and converts its values from `oldType`, an ADO type. Only the indexes
/// of that column are built again.
void RetypeInPlace(TableDeclaration table, const ColumnDeclaration& column, int oldType,
                   Database& database);
