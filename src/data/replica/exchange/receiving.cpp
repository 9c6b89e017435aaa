#include "data/replica/exchange/receiving.h"

#include "data/file/filebackend.h"
#include "data/jet/tokens.h"
#include "data/replica/exchange/alignment.h"
#include "data/replica/exchange/tablemerge.h"
#include "data/replica/member/marks.h"
#include "data/replica/member/membership.h"
#include "data/replica/member/sealing.h"
#include "data/replica/member/specialtables.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Replica {

namespace {

/// Throws unless the receiver has the structure of the giver or can take it.
void RequireFittingStructure(const Membership& own, const Membership& given, const QString& ownPath,
                             const QString& givenPath) {
    const auto refusal = [&](const QString& text) {
        return DbError(DbError::Kind::Other, text.arg(givenPath, ownPath));
    };
    if (own.history == given.history)
        return;
    if (own.history.startsWith(given.history))
        throw refusal(
            u"Структура базы данных \"%1\" старее, чем у \"%2\". Прежде чем передавать свои "
            u"изменения, она должна получить новую структуру: выберите направление \"Экспорт и "
            u"импорт\"."_s);
    if (!given.history.startsWith(own.history))
        throw refusal(
            u"Структура баз данных \"%1\" и \"%2\" менялась независимо: так бывает, когда основную "
            u"реплику восстановили из резервной копии и затем изменили. Синхронизировать их "
            u"нельзя."_s);
}

/// Returns the sorted keys of the giver's rows that meet the filters.
std::vector<qint64> FilteredKeys(Connection& giver, const QString& table,
                                 const std::vector<Filter>& filters) {
    const QString query = FilteredQuery(table, filters);
    std::vector<qint64> keys;
    if (query.isEmpty())
        return keys;
    try {
        const Jet::Tokens tokens(query);
        Statement rows(giver.File(), giver.Prepare(tokens)->selection.keys);
        giver.Bind(rows, tokens);
        while (rows.Step())
            keys.push_back(rows.Int64(0));
    } catch (const DbError& error) {
        // A filter whose field the master has dropped or retyped matches no row. An error would
        // keep the replica's unsent work from ever reaching the master.
        if (error.kind() != DbError::Kind::NoField && error.kind() != DbError::Kind::NoTable &&
            error.kind() != DbError::Kind::Mismatch)
            throw;
        keys.clear();
    }
    std::ranges::sort(keys);
    return keys;
}

/// Returns a function to be called `total` times, which reports each new percentage.
std::function<void()> Meter(qint64 total, const Progress& progress) {
    return [=, done = qint64(0), shown = -1]() mutable {
        const int percent = int(100 * ++done / total);
        if (progress && percent != shown)
            progress(shown = percent);
    };
}

}  // namespace

void SealForGiving(Connection& giver) {
    if (!HasMarks(giver.File()))
        return;
    const WritableScope writable(giver.File());
    Transaction transaction(giver);
    Seal(giver.File());
    transaction.Commit();
}

int Receive(Database& receiver, Connection& giver, const Progress& progress) {
    const ReadLock lock(giver);
    const UnmarkedWrites unmarked(receiver);
    Membership own = *Membership::Read(receiver);
    const Membership given = *Membership::Read(giver.File());
    RequireFittingStructure(own, given, receiver.Path(), giver.Path());
    Seal(receiver);

    Layout before = ReadLayout(receiver);
    const Layout layout = ReadLayout(giver.File());
    const bool isStructureNew = own.history != given.history;
    ConflictLog conflicts(receiver, layout);
    if (isStructureNew)
        CarryRetypedFields(receiver, before, giver.File(), layout, conflicts);
    Alignment alignment(receiver, before, giver.File(), layout);
    if (isStructureNew) {
        alignment.Begin(conflicts);
        for (Filter& filter : own.filters)
            filter = alignment.WithNewNames(filter);
        own.history = given.history;
        own.Write(receiver);
    }

    const std::function<void()> meter = Meter(CountEntries(giver.File()), progress);
    for (const MemberTable& table : layout) {
        TableMerge::Terms terms{.giverIsFull = given.type != ReplicaType::Partial,
                                .before = FindTable(before, table.id)};
        if (own.type == ReplicaType::Partial && !GoesWhole(table))
            terms.wantedKeys = FilteredKeys(giver, table.name, own.filters);
        TableMerge(receiver, giver.File(), table, std::move(terms)).Run(conflicts, meter);
    }

    if (isStructureNew)
        alignment.Finish();
    else
        alignment.AddMissingIndexes();
    return conflicts.Count();
}

QString FilteredQuery(const QString& table, const std::vector<Filter>& filters) {
    QStringList conditions;
    for (const Filter& filter : filters)
        if (Values::SameText(filter.table, table))
            conditions += u'(' + filter.condition + u')';
    if (conditions.isEmpty())
        return {};
    return u"SELECT 1 FROM %1 WHERE %2"_s.arg(Bracketed(table), conditions.join(u" AND "_s));
}

}  // namespace Replica
