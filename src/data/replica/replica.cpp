/*
 * Creates the members of a replica set, exchanges changes between two of them and turns a copy
 * back into a plain database. An exchange in either direction runs through Transfer, which seals
 * the giver and then lets the receiver take the changes in one transaction of its own. Operations
 * on a member first read its membership, which holds the set's id, the type, the filters and the
 * history of the structure. Refusals are thrown as errors with a text for the user.
 */
#include "data/replica/replica.h"

#include "data/dbfile.h"
#include "data/replica/exchange/receiving.h"
#include "data/replica/member/conflicts.h"
#include "data/replica/member/membership.h"
#include "data/replica/member/sealing.h"
#include "data/replica/member/specialtables.h"

#include <QFileInfo>
#include <QScopeGuard>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Replica {

namespace {

DbError Refusal(const QString& text) {
    return {DbError::Kind::Other, text};
}

Membership RequireMember(Connection& connection) {
    if (const std::optional<Membership> membership = Membership::Read(connection.File()))
        return *membership;
    throw Refusal(u"База данных \"%1\" не является репликой."_s.arg(connection.Path()));
}

/// Turns a copy of the source, or for a partial replica an empty file, into the new member.
void FinishReplica(Database& draft, const Membership& membership, Connection& source,
                   const Progress& progress) {
    draft.Run("BEGIN IMMEDIATE");
    if (membership.type == ReplicaType::Partial) {
        CreateServiceTables(draft);
        membership.Write(draft);
        Receive(draft, source, progress);
    } else {
        // The source's structure may have changed since its membership was read.
        Membership copied = membership;
        // The draft is a copy of the source, so the history read from it matches the structure
        // that was really copied. Type, filters and the read-only flag still come from the new
        // membership.
        copied.history = Membership::Read(draft)->history;
        copied.Write(draft);
        DeleteLocalSettings(draft, ReadLayout(draft));
    }
    draft.Run("COMMIT");
}

int Transfer(Connection& giver, Connection& receiver, const Progress& progress) {
    // Sealing writes to the giver, so it is finished before the receiver's transaction begins. It
    // is not undone if that transaction fails.
    SealForGiving(giver);
    // Declared before the transaction and so destroyed after it: when Receive throws, the
    // transaction ends while the file is still writable.
    const WritableScope writable(receiver.File());
    Transaction transaction(receiver);
    receiver.BeforeWrite({});
    const int conflicts = Receive(receiver.File(), giver, progress);
    transaction.Commit();
    return conflicts;
}

/// Returns whether `own` has to give its rows first. The file with the newer structure does, since
/// one with an older structure can't give. Otherwise a partial replica gives first, so that rows
/// which have left its filters can be removed from it in the same exchange.
bool GivesFirst(const Membership& own, const Membership& other) {
    // With versions 5 and 4 the file with 5 gives first, whatever the types are.
    if (own.StructureVersion() != other.StructureVersion())
        return own.StructureVersion() > other.StructureVersion();
    // With equal versions only the other's type counts. A partial replica facing a full one gives
    // first; if both are partial, the other one does.
    return other.type != ReplicaType::Partial;
}

int TransferBothWays(Connection& first, Connection& second, const Progress& progress) {
    const auto half = [&](int start) -> Progress {
        if (!progress)
            return {};
        // Maps each transfer to its half of the scale: 60 percent of the second one is reported as
        // 50 + 30 = 80. The start is captured by value, since it is gone when the function is
        // called.
        return [&progress, start](int percent) { progress(start + percent / 2); };
    };
    const int conflicts = Transfer(first, second, half(0));
    // Only the second transfer is guarded. By then the first is committed, so the error must tell
    // the user that half of the work is done. An error in the first passes through unchanged.
    try {
        return conflicts + Transfer(second, first, half(50));
    } catch (const DbError& error) {
        QString done = u"Изменения из \"%1\" в \"%2\" переданы, в обратную сторону — нет."_s.arg(
            first.Path(), second.Path());
        // The exception replaces the return value, so the conflicts of the first transfer would
        // otherwise go unreported.
        if (conflicts > 0)
            done += u" Конфликтов: %1, см. таблицу %2."_s.arg(conflicts).arg(conflictsTable);
        throw DbError(error.kind(), error.Text() + u'\n' + done);
    }
}

}  // namespace

State StateOf(Connection& connection) {
    // A file that has the service table but no readable membership does not count as plain:
    // RequireMember throws for it.
    if (connection.IsOnServer() || !connection.CurrentSchema().FindTable(u"MSysReplica"))
        return {};
    const Membership membership = RequireMember(connection);
    return {membership.type, membership.readOnly, membership.StructureVersion()};
}

void MakeReplicable(Connection& connection) {
    connection.Users().TakeExclusively();
    // Declared before the transaction, so it runs after it. Others get in only when the change has
    // been committed or rolled back.
    const auto letOthersIn = qScopeGuard([&] { connection.Users().Share(); });
    Transaction transaction(connection);
    Database& file = connection.File();
    // Checked under exclusive access, so no other user can turn the file into a member between
    // this test and the writes below.
    if (Membership::Read(file))
        throw Refusal(u"База данных \"%1\" уже является репликой."_s.arg(connection.Path()));
    connection.BeforeWrite({});
    CreateServiceTables(file);
    CreateConflictsTable(file);
    Membership master{.setId = RandomId(), .type = ReplicaType::Master};
    master.AddStructureChange();
    master.Write(file);
    // The conflicts table exists by now, so the structure is taken over with it included. Seal
    // needs the open transaction and comes last, to cover what the steps before it have marked.
    AdoptStructure(file);
    Seal(file);
    transaction.Commit();
}

void CreateReplica(Connection& source, const QString& path, const Options& options,
                   const Progress& progress) {
    const Membership model = RequireMember(source);
    if (model.type == ReplicaType::Partial)
        throw Refusal(
            u"В частичной реплике есть не все записи, поэтому создать из неё другую реплику "
            u"нельзя. "
            u"Откройте основную или полную реплику."_s);
    Membership membership{
        .setId = model.setId, .type = ReplicaType::Full, .readOnly = options.readOnly};
    if (options.partial) {
        membership.type = ReplicaType::Partial;
        membership.filters = options.filters;
    }
    // Tests the filters now, since later a filter that doesn't work simply matches no row.
    for (const Filter& filter : membership.filters)
        source.Describe(FilteredQuery(filter.table, membership.filters));

    // Done after the filter test, so a bad filter leaves the source unchanged. Marks that were
    // copied unsealed would get different random stamps in the two files, and one change would
    // look like two versions.
    SealForGiving(source);
    // Rows deleted from a copy could be found in its free pages, so a partial replica starts empty.
    DbFile::Derive(source, path, options.partial ? DbFile::Start::Empty : DbFile::Start::Copy,
                   [&](Database& draft) { FinishReplica(draft, membership, source, progress); });
}

int Synchronize(Connection& connection, const QString& otherPath, Direction direction,
                const Progress& progress) {
    const Membership own = RequireMember(connection);
    // Compared before opening, since the same file may be given under another spelling of its
    // path.
    if (DbFile::IsSameFile(connection.Path(), otherPath))
        throw Refusal(
            u"Файл \"%1\" — это сама открытая база данных. Выберите другую реплику."_s.arg(
                otherPath));
    Connection other;
    other.Open(QFileInfo(otherPath).absoluteFilePath());
    const Membership others = RequireMember(other);
    // Row ids and stamps can only be matched within one set, so a member of a foreign set is
    // refused before anything is written.
    if (others.setId != own.setId)
        throw Refusal(
            u"База данных \"%1\" входит в другой набор реплик: она создана не из этой базы."_s.arg(
                otherPath));

    if (direction == Direction::Send)
        return Transfer(connection, other, progress);
    if (direction == Direction::Receive)
        return Transfer(other, connection, progress);
    // The first argument gives first, so swapping the two files is all that changes the order.
    return GivesFirst(own, others) ? TransferBothWays(connection, other, progress)
                                   : TransferBothWays(other, connection, progress);
}

std::vector<qint64> RowsNamingDeleted(Connection& connection, const Reference& reference) {
    // Held to the end, so that the layout and both queries belong together.
    const ReadLock lock(connection);
    if (StateOf(connection).type == ReplicaType::None)
        return {};
    const Layout layout = ReadLayout(connection.File());
    const auto table = std::ranges::find(layout, reference.table, &MemberTable::name);
    const auto target = std::ranges::find(layout, reference.target, &MemberTable::name);
    const auto isField = [&](const MemberField& each) {
        return each.column.name == reference.field;
    };
    // Without the table, the target or the field there is nothing to search, and the query below
    // would not compile.
    if (table == layout.end() || target == layout.end() ||
        std::ranges::none_of(table->fields, isField))
        return {};
    // A deletion that is not sealed yet exists only as a mark without a row.
    const QString deleted =
        u"SELECT RowKey FROM (SELECT RowKey FROM MSysRows WHERE TableId = %1 AND State = %2 "
        u"UNION ALL SELECT RowKey FROM MSysChanged WHERE TableId = %1) AS k "
        u"WHERE NOT EXISTS (SELECT 1 FROM %3 AS t WHERE t._rowid_ = k.RowKey)"_s.arg(target->id)
            .arg(int(RowState::Deleted))
            .arg(Bracketed(target->name));
    // Mostly there is none. This test avoids searching a field that may have no index.
    if (!Statement(connection.File(), deleted.toUtf8()).Step())
        return {};
    // Suppose keys 7 and 9 are marked as changed and only row 7 still exists: then 9 counts as
    // deleted, and rows whose field holds 9 are returned. A key that is in use again is not
    // counted, and a Null field never matches. The names are filled in by a single call, so a
    // percent sign in one is not taken for a placeholder.
    Statement rows(connection.File(),
                   u"SELECT _rowid_ FROM %1 WHERE %2 IN (%3)"_s
                       .arg(Bracketed(table->name), Bracketed(reference.field), deleted)
                       .toUtf8());
    std::vector<qint64> keys;
    while (rows.Step())
        keys.push_back(rows.Int64(0));
    return keys;
}

void LeaveSet(Connection& copy) {
    if (StateOf(copy).type == ReplicaType::None)
        return;
    // A read-only member would refuse the writes below. The setting is not restored, because the
    // copy is to stay writable.
    copy.File().SetQueryOnly(false);
    Transaction transaction(copy);
    copy.BeforeWrite({});
    DropServiceTables(copy.File());
    transaction.Commit();
}

}  // namespace Replica
