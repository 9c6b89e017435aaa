#include "db/queries/lookupsource.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/queries/viewquery.h"
#include "db/queries/visiblerows.h"
#include "db/settings/tablesettings.h"
#include "db/tables/keyfield.h"
#include "db/users/rights.h"
#include "sql/filtercondition.h"
#include "sql/likewildcards.h"
#include "sql/selectlist.h"
#include "sql/sqlname.h"
#include "util/text/quote.h"
#include "util/text/trim.h"
#include "util/values/compare.h"

using namespace Qt::StringLiterals;

namespace {

/// What stands behind FROM, and the condition that keeps hidden rows out.
struct VisibleSource {
    QString from;
    QString condition = {};
};

/// A hidden field is not offered, since choosing would copy its value. A hidden key is, as it only
/// stands for the record.
VisibleSource VisibleTable(const QString& table, const QString& field) {
    const bool offersHidden = !field.isEmpty() && IsFieldHidden(table, field) && Quietly(true, [&] {
        return !Values::SameText(field, KeyFieldOf(table));
    });
    return {QuoteName(table),
            offersHidden ? matchesNothing.toString() : GetRecordsPermissionWhere(table)};
}

QString AsSource(const QString& query) {
    return u'(' + query + u") AS Offered"_s;
}

/// A faulty query stays as it is, so that running it reports the fault.
VisibleSource VisibleQuery(const QString& query, const QString& field) {
    const VisibleSource nothing{AsSource(query), matchesNothing.toString()};
    return Quietly(nothing, [&]() -> VisibleSource {
        const QStringList hidden = GetHiddenQueryColumns(query);
        const QString rows = AsSource(WithRecordRules(query));
        if (hidden.isEmpty())
            return {rows};
        QStringList shown;
        for (const Jet::ResultColumn& column : CDb::Instance().Con().Describe(query).columns)
            if (!hidden.contains(column.name))
                shown += QuoteName(column.name);
        if (shown.isEmpty() || hidden.contains(field, Qt::CaseInsensitive))
            return nothing;
        return {AsSource(u"SELECT %1 FROM %2"_s.arg(shown.join(u", "), rows))};
    });
}

}  // namespace

LookupSource LookupSource::Of(const QString& field, const TableSettings& settings) {
    const QString table = settings.FieldValue(field, u"LookupsTable"_s).trimmed();
    const QString query = CutAnyPrefix(table, true, {u"Формула: "_s, u"FORMULA: "_s});
    const bool isQuery = query != table;
    return {.texts = settings.FieldValue(field, u"Lookups"_s),
            .table = isQuery ? QString() : table,
            .query = isQuery ? query.trimmed() : QString(),
            .field = settings.FieldValue(field, u"LookupsTableField"_s),
            .sorted = settings.IsFieldOn(field, u"SortLookups"_s),
            .onlyListed = settings.IsFieldOn(field, u"DropDownList"_s),
            .multiple = settings.IsFieldOn(field, u"MultipleCheck"_s)};
}

bool LookupSource::HasColumns() const {
    if (!texts.isEmpty() || multiple)
        return false;
    if (query.isEmpty())
        return !table.isEmpty();
    const std::vector<SelectItem> items = SplitSelectItems(SplitSelectClauses(query).selectList);
    return items.size() > 1 || (items.size() == 1 && items[0].expression.endsWith(u'*'));
}

QString LookupSource::BaseName() const {
    return query.isEmpty() ? table : GetSqlSourceTable(query);
}

QString LookupSource::Sql(const OfferedRows& wanted) const {
    QString sql = u"SELECT "_s;
    if (wanted.most > 0)
        sql += u"TOP %1 "_s.arg(wanted.most);
    const VisibleSource source =
        query.isEmpty() ? VisibleTable(table, field) : VisibleQuery(query, field);
    sql += u"* FROM "_s + source.from;
    if (const QString where = JoinConditions(wanted.condition, source.condition); !where.isEmpty())
        sql += u" WHERE "_s + where;
    if (const QString order = ViewQuery{.table = table, .sort = wanted.sort}.OrderBy();
        !order.isEmpty())
        sql += u" ORDER BY "_s + order;
    return sql;
}

QString LookupSource::ValuesSql() const {
    QString sql = query;
    if (query.isEmpty())
        sql = u"SELECT %1 FROM %2%3"_s.arg(field.isEmpty() ? u"*"_s : QuoteName(field),
                                           QuoteName(table), sorted ? u" ORDER BY 1"_s : QString());
    return Quietly(QString(), [&] {
        const QString first = CDb::Instance().Con().Describe(sql).columns.at(0).name;
        return GetHiddenQueryColumns(sql).contains(first) ? QString() : WithRecordRules(sql);
    });
}

QString TextCondition(const QString& field, const QString& text, bool beginning) {
    const QString pattern = EscapeLike(text);
    return QuoteName(field) + u" LIKE "_s + QuoteValue(beginning ? pattern + u'%' : pattern);
}
