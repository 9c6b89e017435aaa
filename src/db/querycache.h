#pragma once

#include "db/watchedrows.h"

#include <QString>

#include <map>

/// Keeps the answers of queries that count or add up a whole table, and runs such a query again
/// only when this program has written something that it depends on. Others' writes are looked for
/// only when the owner asks: on a file server, each of them would make a save read whole tables.
class QueryCache {
public:
    /// Returns the read-only rows of the query, or null when it failed; the reason is then in
    /// `CurrentError::Last()`.
    std::shared_ptr<Recordset> Open(const QString& sql);

    void Clear() { m_answers.clear(); }
    /// Forgets the answers that others may have changed since they were read.
    void ClearIfOthersWrote();

private:
    std::map<QString, WatchedRows> m_answers;
};
