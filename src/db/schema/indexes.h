#pragma once

#include "data/catalogue.h"

#include <QString>
#include <QStringList>

#include <optional>

// The indexes of a table, or of the table behind a view, as the file has them at this moment. The
// key is a unique one.

/// The unique index that the field belongs to.
std::optional<CatalogueIndex> FindFieldIndex(const QString& table, const QString& field);
bool HasUniqueIndex(const QString& table, const QString& field);
/// No two rows have the same value there. Of a view's column: in the table that it comes from.
bool TellsRowsApart(const QString& table, const QString& field);
/// Returns whether a join by this field finds at most one row. A view with totals has one for each
/// value that it is grouped by.
bool FindsOneRow(const QString& table, const QString& field);
/// Returns why the index that makes the field unique by itself must stay, or an empty text: a view
/// that joins the table by this field would show its own rows several times. Names the columns that
/// come over such a join.
QString ReasonToStayUnique(const QString& table, const QString& field);
/// All fields that a unique index guards, alone or together with others.
QStringList GetUniqueIndexFields(const QString& table, bool exceptId = false);

/// The fields together must then differ in every row that has all of them. Raises when they don't,
/// and when there is such an index; nothing has changed then.
void AddUniqueIndex(const QString& table, const QStringList& fields);
/// The same for callers that want no exception; the user sees what is being done.
bool CreateUniqueIndex(const QString& table, const QStringList& fields);

/// Drops the unique indexes that the field belongs to, except the key, and returns them. Fields
/// that are unique no more hold empty texts again in place of Null. Throws; nothing has changed
/// then. The caller asks for `ReasonToStayUnique` first.
std::vector<CatalogueIndex> DropUniqueIndexes(const QString& table, const QString& field);
/// The same for callers that want no exception; the user sees what is being done, and why not.
/// Refuses when there is a `ReasonToStayUnique`.
bool DeleteIndex(const QString& table, const QString& field);
/// Drops the plain indexes too, for a field that is going to be dropped. Throws.
void DeleteFieldIndexes(const QString& table, const QString& field);
