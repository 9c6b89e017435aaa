#pragma once

#include "data/recordset.h"
#include "db/cdb.h"

#include <QString>
#include <QVariant>

#include <memory>

/// The result of a statement. The reason for a failure is in `CurrentError::Last()`.
struct SqlResult {
    bool succeeded = false;
    int rows = 0;    ///< The number of rows changed.
    QVariant value;  ///< The first field of a query's first row, or Empty.

    explicit operator bool() const { return succeeded; }
};

/// Runs one statement or query. Without an open database or a text nothing runs, and that is no
/// error.
SqlResult ExecuteSql(const QString& sql, Connection& connection = CDb::Instance().Con());

struct RowsOptions {
    Recordset::CursorType cursor = Recordset::UnspecifiedCursor;
    Recordset::LockType lock = Recordset::UnspecifiedLock;
    /// Loads all rows into memory, detached from the connection; changes are never written back.
    bool clientSide = false;
};

/// Opens a query in which LIKE uses the program's own wildcards. Returns null without an open
/// database, and a closed recordset when the query fails.
std::unique_ptr<Recordset> GetRecordset(const QString& sql, const RowsOptions& options = {},
                                        Connection& connection = CDb::Instance().Con());

/// Reopens the rows. An unspecified or keyset cursor is always editable, a forward-only or static
/// one never. Returns false, leaving the recordset closed, when the query fails.
bool OpenRecordset(Recordset& rows, const QString& sql, const RowsOptions& options = {},
                   Connection& connection = CDb::Instance().Con());

/// Saves a pending edit first. Returns false when that fails and the edit is lost.
bool CloseRecordset(Recordset* rows);
bool RecordsetIsOpen(Recordset* rows, bool moveToFirst = false);

/// Returns whether a typed text is a valid query, without running it. With `showError` it shows why
/// not.
bool OpenSqlReadOnly(const QString& sql, bool showError = false);
