/*
 * Reads and writes `MSysRows`, which is keyed by table id and row identity. A Ledger looks up and
 * replaces single entries of one table, while WalkLedgers streams the entries of two files side by
 * side. Reads of entries go through SelectEntries and NextEntry, so the select list and the column
 * positions must change together.
 */
#include "data/replica/member/ledger.h"

#include "data/declaration.h"
#include "data/sqlite/database.h"

#include <QDateTime>

#include <utility>

namespace Replica {

namespace {

// `rest` must use its first parameter for the table id. It is bound once here, so later lookups
// bind only what follows it.
Statement SelectEntries(Database& file, qint64 tableId, const QByteArray& rest) {
    Statement select(file, "SELECT Identity, RowKey, State, Stamps FROM MSysRows " + rest);
    select.Bind(1, tableId);
    return select;
}

std::optional<RowEntry> NextEntry(Statement& select) {
    if (!select.Step())
        return {};
    return RowEntry{select.Int64(0), select.Int64(1), RowState(select.Int64(2)),
                    Stamps::FromBytes(select.Bytes(3))};
}

// The guard lives until the entry has been built from the row, which leaves the statement ready
// for the next lookup.
std::optional<RowEntry> OneEntry(Statement& select, qint64 value) {
    const StatementReset reset(select);
    select.Bind(2, value);
    return NextEntry(select);
}

}  // namespace

void CreateLedgerTable(Database& file) {
    file.Run(
        "CREATE TABLE MSysRows (TableId INTEGER, Identity INTEGER, RowKey INTEGER, State INTEGER, "
        "Stamps BLOB, PRIMARY KEY (TableId, Identity)) WITHOUT ROWID;"
        "CREATE INDEX [MSysRows.Key] ON MSysRows (TableId, RowKey)");
}

qint64 CountEntries(Database& file) {
    Statement count(file, "SELECT count(*) FROM MSysRows");
    count.Step();
    return count.Int64(0);
}

// The index on keys is not unique, because a deleted entry keeps its key and a later row may get
// the same one. State 0 is RowState::Here, so the lookup by key passes over such old entries.
Ledger::Ledger(Database& file, qint64 tableId)
    : m_byIdentity(SelectEntries(file, tableId, "WHERE TableId = ? AND Identity = ?")),
      // Without this hint SQLite would read all entries of the table.
      m_byKey(SelectEntries(
          file, tableId,
          "INDEXED BY [MSysRows.Key] WHERE TableId = ? AND RowKey = ? AND State = 0")),
      m_put(file, "REPLACE INTO MSysRows VALUES (?, ?, ?, ?, ?)") {
    m_put.Bind(1, tableId);
}

// The caller can fill in the result and Put it without asking whether the entry is new.
RowEntry Ledger::Find(qint64 identity) {
    return OneEntry(m_byIdentity, identity).value_or(RowEntry{identity});
}

std::optional<RowEntry> Ledger::FindHere(qint64 key) {
    return OneEntry(m_byKey, key);
}

// Replaces the whole entry of that identity or adds it, so `entry` must be complete, with its
// earlier stamps.
void Ledger::Put(const RowEntry& entry) {
    m_put.Bind(2, entry.identity);
    m_put.Bind(3, entry.key);
    m_put.Bind(4, qint64(entry.state));
    m_put.Bind(5, QVariant(entry.stamps.ToBytes()));
    m_put.Step();
}

void EnterFirstRows(Database& file, const QString& table, qint64 tableId) {
    Stamps first;
    first.AddVersion(true, QDateTime::currentMSecsSinceEpoch());
    // A row with the key 7 enters as identity 7, key 7, state 0 (here). All rows share one first
    // version. A plain INSERT fails if an entry with that identity exists already.
    Statement insert(file, "INSERT INTO MSysRows SELECT ?, _rowid_, _rowid_, 0, ? FROM " +
                               Bracketed(table).toUtf8() + " ORDER BY _rowid_");
    insert.Bind(1, tableId);
    insert.Bind(2, QVariant(first.ToBytes()));
    insert.Step();
}

void WalkLedgers(Database& own, Database& other, qint64 tableId,
                 const std::function<void(RowEntry&, RowEntry&)>& visit) {
    // The merge below works only if both files deliver their identities in ascending order.
    const QByteArray inOrder = "WHERE TableId = ? ORDER BY Identity";
    Statement ownRows = SelectEntries(own, tableId, inOrder);
    Statement otherRows = SelectEntries(other, tableId, inOrder);
    std::optional<RowEntry> nextOwn = NextEntry(ownRows);
    std::optional<RowEntry> nextOther = NextEntry(otherRows);
    // With 3 and 8 in the own file and 5 and 8 in the other, `visit` is called for 3, 5 and 8, and
    // only for 8 do both sides come from a file.
    while (nextOwn || nextOther) {
        const bool isOwnFirst = nextOwn && (!nextOther || nextOwn->identity < nextOther->identity);
        const qint64 identity = (isOwnFirst ? nextOwn : nextOther)->identity;
        // A side moves on only when its next entry has the current identity; otherwise it waits
        // and an away entry stands in.
        const auto take = [&](std::optional<RowEntry>& next, Statement& rows) {
            if (!next || next->identity != identity)
                return RowEntry{identity};
            return *std::exchange(next, NextEntry(rows));
        };
        RowEntry ownEntry = take(nextOwn, ownRows);
        RowEntry otherEntry = take(nextOther, otherRows);
        // These are local entries, so what `visit` changes in them reaches a file only if it
        // writes them itself.
        visit(ownEntry, otherEntry);
    }
}

}  // namespace Replica
