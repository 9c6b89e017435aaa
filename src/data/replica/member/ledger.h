#pragma once

#include "data/replica/member/stamps.h"
#include "data/sqlite/statement.h"

#include <functional>
#include <optional>

// `MSysRows` has an entry for every row that a member has ever heard of. It is never pruned, not
// even when a table is dropped: other members still ask what this one has seen.

namespace Replica {

/// The numbers are stored. A row that is away lies outside the filters of a partial replica; only
/// its key is known, so that it is not drawn again.
enum class RowState { Here = 0, Deleted = 1, Away = 2 };

struct RowEntry {
    /// The same in all members, whatever the key is.
    qint64 identity = 0;
    qint64 key = 0;
    RowState state = RowState::Away;
    Stamps stamps = {};  ///< none for a row that is away

    bool IsHere() const { return state == RowState::Here; }
};

void CreateLedgerTable(Database& file);
qint64 CountEntries(Database& file);

/// The entries of one table in one file.
class Ledger {
public:
    Ledger(Database& file, qint64 tableId);

    /// A row that the file has never heard of is returned as away, with the key 0.
    RowEntry Find(qint64 identity);
    std::optional<RowEntry> FindHere(qint64 key);
    void Put(const RowEntry& entry);

private:
    Statement m_byIdentity;
    Statement m_byKey;
    Statement m_put;
};

/// Enters the rows of a table that has just joined the set. No other file knows them yet, so their
/// keys can serve as their identities.
void EnterFirstRows(Database& file, const QString& table, qint64 tableId);

/// Calls `visit` for every row of a table that either file has heard of. It is away in the file
/// that has not.
void WalkLedgers(Database& own, Database& other, qint64 tableId,
                 const std::function<void(RowEntry& own, RowEntry& other)>& visit);

}  // namespace Replica
