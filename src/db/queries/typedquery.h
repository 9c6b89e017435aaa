#pragma once

#include "data/recordset.h"

#include <QString>

#include <memory>

/// Returns whether the signed-in user may type queries. A guest may not, and neither may a user
/// with field or record rules, because a typed query would go round them.
bool MayTypeQueries();

/// A SELECT that the user has typed in place of a table's own query, and what its rows are to that
/// table. All is decided from the translated statement, never from the names in its text.
struct TypedQuery {
    /// Throws when `sql` is not a valid SELECT, when the user may not type queries, and when it
    /// reads a field that he may not see, in whichever clause, expression or view.
    static TypedQuery For(const QString& table, const QString& sql);

    /// Runs the query. The recordset refuses writes unless `mayBeChanged`.
    std::shared_ptr<Recordset> Open() const;

    QString sql;
    /// Every column is one of the table's, under the name that it has there.
    bool hasTableColumns = false;
    /// The column that holds the table's key. Empty when the rows are not the table's records; such
    /// rows are only shown.
    QString key = {};
    /// True only for the table's own records and only for administrators.
    bool mayBeChanged = false;
};
