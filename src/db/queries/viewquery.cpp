#include "db/queries/viewquery.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/filters.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "sql/text/sqltext.h"

#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Returns whether the condition has an operator that binds more loosely than AND.
bool OffersChoice(const QString& condition) {
    const SqlText text(condition);
    for (size_t i = 0; i < text.Size(); ++i) {
        for (const QStringView word : {u"OR", u"XOR", u"EQV", u"IMP"}) {
            if (text.IsWord(i, word))
                return true;
        }
    }
    return false;
}

QString Bracketed(const QString& condition) {
    return OffersChoice(condition) ? u'(' + condition + u')' : condition;
}

}  // namespace

QString JoinConditions(const QString& first, const QString& second) {
    if (first.isEmpty() || second.isEmpty())
        return first + second;
    return Bracketed(first) + u" AND "_s + Bracketed(second);
}

QString UserFiltersWhere(Recordset* filterRows, const QString& table, RecordView* filterGrid) {
    QStringList hiddenFields;
    if (!Step([&] { hiddenFields = GetHiddenFields(table); }))
        return matchesNothing.toString();
    return BuildWhereFromFilters(filterRows, table, hiddenFields, filterGrid);
}

QString UserFiltersProblem(Recordset* filterRows, const QString& table) {
    return Quietly(QString(), [&] {
        return FilterProblem(GetFilterRows(filterRows), table, GetHiddenFields(table));
    });
}

QString ViewQuery::Where() const {
    QString wanted = JoinConditions(filters, branch);
    if (!wanted.isEmpty() && !keptKeys.isEmpty())
        wanted = u"%1 OR %2 IN (%3)"_s.arg(Bracketed(wanted), QuoteName(key), keptKeys.join(u", "));
    return JoinConditions(wanted, GetRecordsPermissionWhere(table));
}

QString ViewQuery::OrderBy() const {
    const Sort allowed = WithoutHiddenFields(sort, table);
    QStringList order;
    for (const SortField& each : allowed)
        order += QuoteName(each.field) + (each.descending ? u" DESC"_s : QString());
    // Random keys would shuffle the events.
    if (order.isEmpty() && table == u"tblUpdatesHistory" && CDb::Instance().IsReplicated())
        order += u"[UpdateTime]"_s;
    if (!key.isEmpty() && std::ranges::find(allowed, key, &SortField::field) == allowed.end())
        order += QuoteName(key);
    return order.join(u", ");
}

QString ViewQuery::Sql() const {
    QString sql = u"SELECT * FROM "_s + QuoteName(table);
    if (const QString where = Where(); !where.isEmpty())
        sql += u" WHERE "_s + where;
    if (const QString order = OrderBy(); !order.isEmpty())
        sql += u" ORDER BY "_s + order;
    return sql;
}

std::vector<ViewQuery> ViewQuery::Retries() const {
    std::vector<ViewQuery> retries;
    ViewQuery retry = *this;
    if (!sort.empty()) {
        retry.sort.clear();
        retries.push_back(retry);
    }
    if (!filters.isEmpty() || !branch.isEmpty()) {
        retry.filters.clear();
        retry.branch.clear();
        retries.push_back(retry);
    }
    return retries;
}
