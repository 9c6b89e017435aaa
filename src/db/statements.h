#pragma once

#include "data/recordset.h"
#include "db/cdb.h"

#include <QString>
#include <QVariant>

#include <memory>

/// What a statement gave. The reason of a failure is in `CurrentError::Last()`.
struct SqlResult {
    bool succeeded = false;
    int rows = 0;    ///< changed by the statement
    QVariant value;  ///< of a query: the first field of its first row, Empty when there is none

    explicit operator bool() const { return succeeded; }
};

/// Runs one statement or query. Without an open database or a text nothing runs, and that is no
/// error.
SqlResult ExecuteSql(const QString& sql, Connection& connection = CDb::Instance().Con());

struct RowsOptions {
    Recordset::CursorType cursor = Recordset::UnspecifiedCursor;
    Recordset::LockType lock = Recordset::UnspecifiedLock;
    /// All rows in memory, free from the connection and never written back.
    bool clientSide = false;
};

/// Rows of a query in which LIKE has the program's own wildcards. Nothing without an open database;
/// closed when the query failed.
std::unique_ptr<Recordset> GetRecordset(const QString& sql, const RowsOptions& options = {},
                                        Connection& connection = CDb::Instance().Con());

/// Opens the rows anew. An unspecified or keyset cursor can always be edited, a forward-only or
/// static one never. False when the query failed; the recordset is closed then.
bool OpenRecordset(Recordset& rows, const QString& sql, const RowsOptions& options = {},
                   Connection& connection = CDb::Instance().Con());

/// Saves a pending edit first. False when that failed and the edit is lost.
bool CloseRecordset(Recordset* rows);
bool RecordsetIsOpen(Recordset* rows, bool moveToFirst = false);
/// Empty for a closed one.
QString GetRecordsetSource(const Recordset* rows);

/// Whether a typed text is a query that opens. Runs nothing, and tells the reason when asked.
bool OpenSqlReadOnly(const QString& sql, bool showError = false);
