/*
 * Runs statements and opens, closes and checks queries for the rest of the program. Failures of
 * the database mostly don't leave these functions as exceptions: they become a result such as
 * false or a closed recordset. Both ways of opening rows share `Open`, but only `GetRecordset`
 * translates LIKE patterns, and only `OpenRecordset` settles the cursor and lock first.
 */
#include "db/statements.h"

#include "data/jet/tokens.h"
#include "db/currenterror.h"
#include "sql/text/likewildcards.h"
#include "util/messages.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool IsOpen(const Connection& connection) {
    return connection.GetState() == Connection::IsOpen;
}

// The cursor location has to be set before the rows are opened. Client-side rows are cut off from
// the connection only afterwards, once they have been loaded.
void Open(Recordset& rows, const QString& sql, const RowsOptions& options, Connection& connection) {
    rows.SetCursorLocation(options.clientSide ? Recordset::ClientSide : Recordset::ServerSide);
    rows.Open(sql, connection, options.cursor, options.lock);
    if (options.clientSide)
        rows.Disconnect();
}

/// What a cursor allows, whatever lock was asked for.
Recordset::LockType LockOf(const RowsOptions& options) {
    switch (options.cursor) {
        case Recordset::UnspecifiedCursor:
        case Recordset::Keyset:
            return Recordset::Optimistic;
        case Recordset::ForwardOnly:
        case Recordset::Static:
            return Recordset::ReadOnlyLock;
        default:
            return options.lock;
    }
}

}  // namespace

SqlResult ExecuteSql(const QString& sql, Connection& connection) {
    return Guarded(SqlResult(), [&]() -> SqlResult {
        // Nothing is run here, yet `succeeded` stays false, so a caller can't take this for a
        // statement that changed no rows.
        if (!IsOpen(connection) || sql.isEmpty())
            return {};
        const Jet::Tokens tokens(sql);
        // Only a text whose first word is SELECT is asked for a value; anything else is executed
        // and reports its number of rows.
        if (tokens.IsWord(tokens[0], u"SELECT"))
            return {.succeeded = true, .value = connection.QueryValue(sql)};

        const int rows = connection.Execute(sql);
        const auto isSettings = [&](const Jet::Token& token) {
            return token.IsName() && Values::SameText(tokens.Value(token), u"tblSettings"_s);
        };
        // The dictionary is refreshed once a statement that names `tblSettings` anywhere has
        // changed rows, as it would otherwise keep old settings. Comparing tokens avoids a match
        // inside a longer name.
        if (rows > 0 && std::any_of(tokens.All().begin(), tokens.All().end(), isSettings))
            CDb::Instance().RefreshDictionary();
        return {.succeeded = true, .rows = rows};
    });
}

std::unique_ptr<Recordset> GetRecordset(const QString& sql, const RowsOptions& options,
                                        Connection& connection) {
    CurrentError::Last().Clear();
    if (!IsOpen(connection))
        return nullptr;
    auto rows = std::make_unique<Recordset>();
    // A failure in this step leaves `rows` closed, and the caller still gets the object.
    Step([&] { Open(*rows, ConvertLikePatterns(sql), options, connection); });
    return rows;
}

bool OpenRecordset(Recordset& rows, const QString& sql, const RowsOptions& options,
                   Connection& connection) {
    return Guarded(false, [&] {
        if (!IsOpen(connection))
            return false;
        RowsOptions settled = options;
        if (options.clientSide && options.lock == Recordset::UnspecifiedLock)
            settled.lock = Recordset::BatchOptimistic;
        // The cursor has the last word on the lock. Client-side rows with nothing else specified
        // get `BatchOptimistic` above, then `Optimistic` here; `Static` would give `ReadOnlyLock`.
        settled.lock = LockOf(settled);
        if (options.cursor == Recordset::UnspecifiedCursor)
            settled.cursor = Recordset::Keyset;
        Open(rows, sql, settled, connection);
        // Whoever guards an unsaved row may have said no.
        return RecordsetIsOpen(&rows) && rows.Source() == sql;
    });
}

bool CloseRecordset(Recordset* rows) {
    CurrentError::Last().Clear();
    if (!RecordsetIsOpen(rows))
        return true;
    const bool saved = rows->EditMode() == Recordset::NoEdit || Step([&] { rows->Update(); });
    // `Close` stands before `saved` so that the rows are closed even when saving failed.
    return Step([&] { rows->Close(); }) && saved;
}

bool RecordsetIsOpen(Recordset* rows, bool moveToFirst) {
    const bool isOpen = rows && rows->GetState() == Recordset::IsOpen;
    // Empty rows have no first one to move to. A failed move doesn't change the result, which
    // tells only whether the recordset is open.
    if (isOpen && moveToFirst && rows->RecordCount() > 0)
        Step([&] { rows->MoveFirst(); });
    return isOpen;
}

bool OpenSqlReadOnly(const QString& sql, bool showError) {
    if (sql.trimmed().isEmpty())
        return false;
    try {
        // Describing the query makes the database check it, and a `DbError` is the sign that it is
        // invalid.
        CDb::Instance().Con().Describe(sql);
        return true;
    } catch (const DbError& error) {
        if (showError)
            Messages::Installed().ShowErrorMessage({}, error);
        return false;
    }
}
