#pragma once

#include "data/recordset.h"

#include <QString>

#include <map>
#include <memory>

/// Keeps the answers of queries that count or add up a whole table, and runs such a query again
/// only when something that it depends on was written (see `Recordset::IsUpToDate`).
class QueryCache {
public:
    /// Returns the read-only rows of the query, or null when it failed; the reason is then in
    /// `CurrentError::Last()`.
    std::shared_ptr<Recordset> Open(const QString& sql);

    void Clear() { m_answers.clear(); }

private:
    std::map<QString, std::shared_ptr<Recordset>> m_answers;
};
