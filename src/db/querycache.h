#pragma once

#include "db/watchedrows.h"

#include <QString>

#include <map>

/// Keeps the answers of queries that count or add up a whole table, and runs such a query again
/// only when somebody may have written what it depends on (see `WatchedRows`).
class QueryCache {
public:
    /// Returns the read-only rows of the query, or null when it failed; the reason is then in
    /// `CurrentError::Last()`.
    std::shared_ptr<Recordset> Open(const QString& sql);

    void Clear() { m_answers.clear(); }

private:
    std::map<QString, WatchedRows> m_answers;
};
