#pragma once

#include "data/sqlite/statement.h"

#include <unordered_set>

namespace Replica {

/// Gives statements the function `jet_new_key(table)`. It draws a random key that no row known to
/// this file has or had, so that members which work apart rarely give the same one. Keys are
/// positive, because the program takes all others for "no record".
class NewKeys {
public:
    explicit NewKeys(Database& file);
    Q_DISABLE_COPY_MOVE(NewKeys)

    /// Call it before each statement that may draw keys.
    void BeginStatement() { m_drawn.clear(); }

private:
    qint64 Draw(const sqlite3_value* table);

    Database& m_file;
    Statement m_isKnown;
    /// A statement draws all its keys before it writes, and so marks, its first row.
    std::unordered_set<qint64> m_drawn;
};

}  // namespace Replica
