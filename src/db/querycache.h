#pragma once

#include "data/recordset.h"

#include <QString>

#include <map>
#include <memory>

/// Keeps the answers of queries that count or add up a whole table, and runs such a query again
/// only when this program has written something that it depends on. The writes of other users are
/// not noticed, so the owner clears the cache whenever it reloads its rows.
class QueryCache {
public:
    /// Returns the read-only rows of the query, or null when it failed; the reason is then in
    /// `CurrentError::Last()`.
    std::shared_ptr<Recordset> Open(const QString& sql);

    void Clear() { m_answers.clear(); }
    /// Clears it if another user has written anything since the oldest answer was read.
    void ClearIfOthersWrote();

private:
    std::map<QString, std::shared_ptr<Recordset>> m_answers;
    qint64 m_dataVersion = 0;
};
