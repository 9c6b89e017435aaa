/*
 * Registers an SQL function that draws random keys from 1 to 2,000,000,000 until one is new to the
 * table and to the running statement. SQLite keeps a bare pointer to this object, which must
 * therefore live as long as statements may call the function.
 */
#include "data/replica/member/newkeys.h"

#include "data/replica/member/stamps.h"
#include "data/sqlite/database.h"

namespace Replica {

namespace {

constexpr quint64 greatestKey = 2'000'000'000;

}  // namespace

NewKeys::NewKeys(Database& file) : m_file(file) {
    const auto call = [](sqlite3_context* context, int, sqlite3_value** arguments) {
        // An exception must not pass through SQLite's C code, so it becomes an error of the
        // statement.
        try {
            auto* self = static_cast<NewKeys*>(sqlite3_user_data(context));
            sqlite3_result_int64(context, self->Draw(arguments[0]));
        } catch (const std::exception& error) {
            sqlite3_result_error(context, error.what(), -1);
        }
    };
    sqlite3_create_function_v2(file.Handle(), "jet_new_key", 1, SQLITE_UTF8 | SQLITE_DIRECTONLY,
                               this, call, nullptr, nullptr, nullptr);
}

qint64 NewKeys::Draw(const sqlite3_value* table) {
    // Preparing this needs the service tables, so it waits for the first draw. The ledger is
    // searched whatever the state, so keys of deleted and away rows are avoided too.
    if (!m_isKnown)
        m_isKnown =
            Statement(m_file,
                      "SELECT 1 FROM MSysFields AS t WHERE TableId IS NULL AND Name = ?1 AND ("
                      "EXISTS (SELECT 1 FROM MSysChanged WHERE TableId = t.Id AND RowKey = ?2) OR "
                      "EXISTS (SELECT 1 FROM MSysRows INDEXED BY [MSysRows.Key] "
                      "WHERE TableId = t.Id AND RowKey = ?2))");
    while (true) {
        // The unsigned remainder can't be negative: a random -1 gives the key 1709551616.
        const qint64 key = 1 + qint64(quint64(RandomId()) % greatestKey);
        const StatementReset reset(m_isKnown);
        sqlite3_bind_value(m_isKnown.Handle(), 1, table);
        m_isKnown.Bind(2, key);
        if (!m_isKnown.Step() && m_drawn.insert(key).second)
            return key;
    }
}

}  // namespace Replica
