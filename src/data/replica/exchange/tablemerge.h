#pragma once

#include "data/replica/exchange/storedrows.h"
#include "data/replica/member/conflicts.h"

#include <functional>

namespace Replica {

/// Brings the rows of one table from the file that gives into the file that receives. Both are
/// sealed and have the same fields.
class TableMerge {
public:
    struct Terms {
        /// The sorted keys of the giver's rows that a partial replica should contain. Null stands
        /// for all rows.
        std::optional<std::vector<qint64>> wantedKeys = {};
        /// Whether the giver contains every row, so that a partial replica may drop one.
        bool giverIsFull = true;
        /// The table as the receiver had it before its structure was changed; null for a new one.
        const MemberTable* before = nullptr;
    };
    TableMerge(Database& receiver, Database& giver, const MemberTable& table, Terms terms);

    /// Calls `onEntry` for each row that the giver has heard of.
    void Run(ConflictLog& conflicts, const std::function<void()>& onEntry);

private:
    enum class Action {
        None,
        KeepOwn,  ///< the receiver's version stays, and it learns the giver's stamps
        TakeGiven,
        LetGo,  ///< the row lies outside the filters and is dropped if it is here
    };
    struct Step {
        Action action;
        RowEntry own;
        RowEntry given;
    };

    Action Decide(const RowEntry& own, const RowEntry& given) const;
    void KeepLostValues(const Step& step, ConflictLog& conflicts);
    RowEntry Complete(const Step& step);

    Database& m_receiver;
    Database& m_giver;
    const MemberTable& m_table;
    const Terms m_terms;
    const bool m_keyTravels;
    /// The sorted keys of the giver's rows that were written after it was sealed.
    std::vector<qint64> m_unsealedKeys;
    StoredRows m_ownRows;
    StoredRows m_givenRows;
};

}  // namespace Replica
