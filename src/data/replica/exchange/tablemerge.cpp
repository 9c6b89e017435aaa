#include "data/replica/exchange/tablemerge.h"

#include "data/replica/member/marks.h"
#include "data/replica/member/specialtables.h"

#include <algorithm>

namespace Replica {

TableMerge::TableMerge(Database& receiver, Database& giver, const MemberTable& table, Terms terms)
    : m_receiver(receiver),
      m_giver(giver),
      m_table(table),
      m_terms(std::move(terms)),
      m_keyTravels(KeyTravels(table)),
      m_ownRows(receiver, table),
      m_givenRows(giver, table) {
    for (const Mark& mark : ReadMarks(giver, table.id))
        m_unsealedKeys.push_back(mark.key);
}

void TableMerge::Run(ConflictLog& conflicts, const std::function<void()>& onEntry) {
    std::vector<Step> steps;
    WalkLedgers(m_receiver, m_giver, m_table.id, [&](RowEntry& own, RowEntry& given) {
        if (const Action action = Decide(own, given); action != Action::None)
            steps.push_back({action, std::move(own), std::move(given)});
        else if (!given.stamps.IsEmpty())
            onEntry();
    });

    // All old versions are deleted before the first new one is added, since rows may have exchanged
    // unique values.
    for (const Step& step : steps) {
        KeepLostValues(step, conflicts);
        if (step.action == Action::KeepOwn || !step.own.IsHere())
            continue;
        m_ownRows.Delete(step.own.key);
        // It may have one since its field was retyped, but the version that comes needs none.
        DeleteMark(m_receiver, m_table.id, step.own.key);
    }
    Ledger ledger(m_receiver, m_table.id);
    for (const Step& step : steps) {
        ledger.Put(Complete(step));
        onEntry();
    }
}

TableMerge::Action TableMerge::Decide(const RowEntry& own, const RowEntry& given) const {
    // The stamps of a row that was changed after sealing don't describe its values. It is
    // transferred next time.
    if (given.stamps.IsEmpty() ||
        (given.IsHere() && std::ranges::binary_search(m_unsealedKeys, given.key)))
        return Action::None;

    const bool isUnwanted = m_terms.wantedKeys && given.IsHere() &&
                            !std::ranges::binary_search(*m_terms.wantedKeys, given.key);
    if (isUnwanted) {
        if (own.state == RowState::Away)
            return m_keyTravels && own.key != given.key ? Action::LetGo : Action::None;
        // The replica keeps its own version until the giver has received it. If that causes a
        // conflict, it is recorded there and not here, where it would contain values from outside
        // the filters.
        const bool isSafe = m_terms.giverIsFull && given.stamps.Includes(own.stamps);
        return isSafe ? Action::LetGo : Action::None;
    }
    if (given.stamps.Greatest() > own.stamps.Greatest())
        return Action::TakeGiven;
    return own.stamps.Includes(given.stamps) ? Action::None : Action::KeepOwn;
}

/// Records the values of the version that loses a conflict, unless the winning version was made by
/// somebody who had seen it.
void TableMerge::KeepLostValues(const Step& step, ConflictLog& conflicts) {
    if (step.action == Action::LetGo)
        return;
    const bool ownWins = step.action == Action::KeepOwn;
    const RowEntry& winner = ownWins ? step.own : step.given;
    const RowEntry& loser = ownWins ? step.given : step.own;
    if (!loser.IsHere() || winner.stamps.Contains(loser.stamps.Greatest()))
        return;

    const QVariantList lost = (ownWins ? m_givenRows : m_ownRows).Read(loser.key);
    const QVariantList kept =
        winner.IsHere() ? (ownWins ? m_ownRows : m_givenRows).Read(winner.key) : QVariantList();
    for (int place = 0; place < lost.size(); ++place) {
        // A field that the receiver has only just got contains nothing that a user has typed.
        if (!ownWins && !m_terms.before->Find(m_table.fields[place].id))
            continue;
        const QVariant other = kept.value(place);
        if (lost[place] != other && !(IsBlank(lost[place]) && IsBlank(other)))
            conflicts.Keep(m_table, loser, lost, place);
    }
}

/// Copies the row if the step requires it, and returns its new entry.
RowEntry TableMerge::Complete(const Step& step) {
    const auto& [action, own, given] = step;
    const qint64 sharedKey = m_keyTravels ? given.key : 0;
    if (action == Action::LetGo)
        return {.identity = own.identity, .key = sharedKey};

    RowEntry entry = own;
    entry.stamps = own.stamps.United(given.stamps);
    if (action == Action::KeepOwn)
        return entry;
    entry.state = given.state;
    entry.key = sharedKey;
    if (given.IsHere()) {
        std::optional<qint64> key;
        if (m_keyTravels || own.IsHere())
            key = m_keyTravels ? given.key : own.key;
        entry.key = m_ownRows.CopyFrom(m_givenRows, given.key, key);
    }
    return entry;
}

}  // namespace Replica
