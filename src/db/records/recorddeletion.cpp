#include "db/records/recorddeletion.h"

#include "db/cdb.h"
#include "db/records/foreignkeys.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/accounts.h"
#include "db/users/rights.h"
#include "db/users/usertables.h"
#include "sql/filters/filtercondition.h"
#include "sql/text/sqlname.h"
#include "util/text/quote.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;

namespace {

/// Calls `visit` with each of the rows current. Skips those that another user has deleted.
template <class Visit>
void ForEachRow(Recordset& rows, const QVariantList& bookmarks, const Visit& visit) {
    for (const QVariant& bookmark : bookmarks) {
        try {
            rows.SetBookmark(bookmark);
            visit();
        } catch (const DbError& error) {
            if (error.kind() != DbError::Kind::RowGone)
                throw;
        }
    }
}

/// Returns the rows that name one of the stored records.
RowsByTable RowsNaming(const RowSet& records) {
    RowsByTable naming;
    std::map<QString, QVariantList> values;
    for (const ForeignKey& key : ForeignKeysTo(records.table)) {
        if (!values.contains(key.targetField))
            values[key.targetField] = records.ValuesOf(key.targetField);
        AddRows(naming, RowSet::WithValues(key.table, key.field, values[key.targetField]));
    }
    return naming;
}

/// Adds the rows, unless there are none.
void AddRemaining(const RowSet& rows, std::vector<RecordDeletion::Remaining>& remaining) {
    if (const int all = rows.Count(); all > 0) {
        const int visible = rows.Visible().Count();
        remaining.push_back({.table = rows.table, .count = visible, .hasHidden = visible < all});
    }
}

}  // namespace

RecordDeletion::RecordDeletion(const RowSet& records) : m_table(records.table), m_chosen(records) {
    CountRecords();
}

RecordDeletion::RecordDeletion(const QString& table, const QVariant& key)
    : RecordDeletion(RecordWithKey(table, key)) {}

RecordDeletion::RecordDeletion(const QString& table, const Recordset& rows,
                               const QVariantList& bookmarks)
    : m_table(table), m_chosen{table, matchesNothing.toString()}, m_rows(rows.Clone()) {
    const QString key = UniqueFieldOf(table);
    const int keyIndex = key.isEmpty() ? -1 : m_rows->FieldIndex(key);
    QVariantList keys;
    if (keyIndex >= 0)
        ForEachRow(*m_rows, bookmarks, [&] { keys += m_rows->Fields(keyIndex).OriginalValue(); });
    const auto isEmpty = [](const QVariant& value) { return Values::ToText(value).isEmpty(); };
    if (keyIndex >= 0 && std::ranges::none_of(keys, isEmpty)) {
        m_rows.reset();
        m_chosen = RowSet::WithValues(table, key, keys);
        CountRecords();
    } else {
        m_bookmarks = bookmarks;
        m_count = int(DeletableBookmarks().size());
    }
}

void RecordDeletion::CountRecords() {
    const ReadLock lock(CDb::Instance().Con());
    const RowSet deletable = m_chosen.Deletable();
    m_count = deletable.Count();
    m_protectedCount = deletable.condition == m_chosen.condition ? 0 : m_chosen.Count() - m_count;
}

QVariantList RecordDeletion::DeletableBookmarks() {
    QVariantList deletable;
    m_protectedCount = 0;
    ForEachRow(*m_rows, m_bookmarks, [&] {
        // Reading a value throws for a row that is gone.
        m_rows->Fields(0).Value();
        if (MayDelete(m_table, *m_rows))
            deletable += m_rows->Bookmark();
        else
            ++m_protectedCount;
    });
    return deletable;
}

std::vector<LinkedTable> RecordDeletion::LinkedTables() const {
    std::vector<LinkedTable> tables = GetLinkedTables(m_table);
    std::erase_if(tables,
                  [&](const LinkedTable& each) { return m_rows || !MayDelete(each.table); });
    return tables;
}

bool RecordDeletion::HasRowsIn(const LinkedTable& linked) const {
    return linked.RowsOf(m_chosen.Deletable()).Deletable().Count() > 0;
}

std::vector<RecordDeletion::Remaining> RecordDeletion::RemainingRows(
    const std::vector<LinkedTable>& linked) const {
    if (m_rows)
        return {};
    const ReadLock lock(CDb::Instance().Con());
    const RowSet records = m_chosen.Deletable();
    const RowSet stored = records.Stored();
    RowsByTable going;
    AddRows(going, stored);
    for (const LinkedTable& each : linked)
        AddRows(going, each.RowsOf(records).Deletable().Stored());

    std::vector<Remaining> remaining;
    for (auto [table, rows] : RowsNaming(stored)) {
        // A condition on an empty field is neither true nor false, so NOT would lose such rows.
        if (const auto found = going.find(table); found != going.end())
            rows = rows.Where(u"IIF(%1, 1, 0) = 0"_s.arg(found->second.condition));
        AddRemaining(rows, remaining);
    }
    return remaining;
}

QSet<QString> RecordDeletion::LinkedRows() const {
    if (m_rows)
        return {};
    const ReadLock lock(CDb::Instance().Con());
    QSet<QString> linked;
    for (const auto& [table, rows] : RowsNaming(m_chosen.Deletable().Stored())) {
        const QString key = UniqueFieldOf(table);
        if (key.isEmpty()) {
            // Rows that nothing tells apart can only be counted.
            for (int row = rows.Count(); row > 0; --row)
                linked += table + u'|' + QString::number(row);
            continue;
        }
        for (const QVariant& value : rows.ValuesOf(key))
            linked += table + u'|' + Values::ToText(value);
    }
    return linked;
}

RecordDeletion::Result RecordDeletion::Run(const std::vector<LinkedTable>& linked) {
    Transaction transaction(CDb::Instance().Con());
    Result result;
    if (m_rows) {
        result.records = DeleteByBookmarks();
    } else {
        // All rows are found before any is deleted, since a view may join them to each other.
        const RowSet records = m_chosen.Deletable();
        const RowSet stored = records.Stored();
        std::vector<RowSet> linkedRows;
        for (const LinkedTable& each : linked)
            linkedRows.push_back(each.RowsOf(records).Deletable().Stored());
        result.records = stored.Count();
        for (const RowSet& rows : linkedRows)
            result.linkedRows.push_back(rows.Delete());
        stored.Delete();
    }
    if (result.records == 0) {
        const bool areLeft = m_rows ? m_protectedCount > 0 : m_chosen.Count() > 0;
        throw areLeft ? DeletionRefusal() : DbError::RowGone();
    }
    transaction.Commit();
    return result;
}

int RecordDeletion::DeleteByBookmarks() {
    int count = 0;
    ForEachRow(*m_rows, DeletableBookmarks(), [&] {
        m_rows->Delete();
        ++count;
    });
    if (Values::SameText(GetBaseTable(m_table), usersTable))
        RequireActiveAdministrator();
    return count;
}

std::vector<RecordDeletion::Remaining> RowsNamingRecordsOf(const QStringList& tables) {
    const ReadLock lock(CDb::Instance().Con());
    RowsByTable naming;
    for (const QString& table : tables) {
        for (const ForeignKey& key : ForeignKeysTo(table)) {
            if (tables.contains(key.table))
                continue;
            // Some links hold the number as text.
            const QString value = GetFieldType(table, key.targetField).counter
                                      ? u"VAL(%1 & '')"_s.arg(QuoteName(key.field))
                                      : QuoteName(key.field);
            AddRows(naming, {key.table, u"%1 IN (SELECT %2 FROM %3)"_s.arg(
                                            value, QuoteName(key.targetField), QuoteName(table))});
        }
    }
    std::vector<RecordDeletion::Remaining> remaining;
    for (const auto& [table, rows] : naming)
        AddRemaining(rows, remaining);
    return remaining;
}

QString BuildRemainingRowsWarning(const std::vector<RecordDeletion::Remaining>& remaining,
                                  bool severalRecords) {
    QStringList tables;
    for (const RecordDeletion::Remaining& rows : remaining) {
        QStringList amounts;
        if (rows.count > 0)
            amounts += QString::number(rows.count);
        if (rows.hasHidden)
            amounts += u"скрытые от Вас"_s;
        tables += QuoteValue(CDb::Instance().GetTableCaption(rows.table, true), u'"') + u" ("_s +
                  amounts.join(u" и ") + u')';
    }
    if (tables.isEmpty())
        return {};
    return u"\n\nОстанутся записи, которые ссылаются на %1: %2."_s.arg(
        severalRecords ? u"удаляемые"_s : u"удаляемую"_s, tables.join(u", "));
}
