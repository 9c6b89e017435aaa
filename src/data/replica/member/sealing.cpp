/*
 * Turns marks into versions in the ledger and then deletes them. SealTable compares each marked
 * key with the table and the ledger to tell new, changed and deleted rows apart. Seal needs one
 * transaction around it, or an interruption could leave marks that are applied twice.
 * AdoptStructure gives the rows of new tables their start.
 */
#include "data/replica/member/sealing.h"

#include "data/replica/member/ledger.h"
#include "data/replica/member/marks.h"
#include "data/replica/member/specialtables.h"
#include "data/sqlite/database.h"

using namespace Qt::StringLiterals;

namespace Replica {

namespace {

void SealTable(Database& file, const MemberTable& table) {
    const std::vector<Mark> marks = ReadMarks(file, table.id);
    if (marks.empty())
        return;
    const bool isSettings = IsSettingsTable(table);
    // An ordinary row is only asked whether it exists, hence the constant.
    const QString item = isSettings ? u"SettingName"_s : u"1"_s;
    Statement row(
        file, u"SELECT %1 FROM %2 WHERE _rowid_ = ?"_s.arg(item, Bracketed(table.name)).toUtf8());
    Ledger ledger(file, table.id);

    // Deletions come first, because a setting may have been deleted and added under another key.
    std::vector<std::pair<qint64, Mark>> living;
    for (const Mark& mark : marks) {
        std::optional<RowEntry> known = ledger.FindHere(mark.key);
        std::optional<qint64> identity;
        const StatementReset reset(row);
        row.Bind(1, mark.key);
        if (row.Step())
            identity = isSettings ? SettingIdentity(row.Text(0))
                       : known    ? known->identity
                                  : mark.random;
        if (identity)
            living.emplace_back(*identity, mark);
        // An empty identity differs from any number, so this covers a missing row as well as a key
        // that now holds another setting. A row added and deleted since the last sealing is in
        // neither place and leaves no entry.
        if (known && known->identity != identity) {
            known->state = RowState::Deleted;
            known->stamps.AddVersion(false, mark.time);
            ledger.Put(*known);
        }
    }
    for (const auto& [identity, mark] : living) {
        // A setting moved from key 3 to key 8 was marked deleted above; here the same entry is
        // found again and ends as present with key 8.
        RowEntry entry = ledger.Find(identity);
        entry.key = mark.key;
        entry.state = RowState::Here;
        entry.stamps.AddVersion(true, mark.time);
        ledger.Put(entry);
    }
}

}  // namespace

void Seal(Database& file) {
    if (!HasMarks(file))
        return;
    for (const MemberTable& table : ReadLayout(file))
        SealTable(file, table);
    // This also removes marks of tables that are not in the layout.
    DeleteAllMarks(file);
}

void AdoptStructure(Database& master) {
    for (const MemberTable& table : UpdateLayout(master)) {
        // Settings get their identities from their names, which happens when the marks are sealed.
        // EnterFirstRows would use their keys instead.
        if (IsSettingsTable(table))
            MarkRows(master, table.name, table.id, u"1"_s);
        else
            EnterFirstRows(master, table.name, table.id);
    }
}

}  // namespace Replica
