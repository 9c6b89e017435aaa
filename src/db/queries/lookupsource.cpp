#include "db/queries/lookupsource.h"

#include "db/queries/viewquery.h"
#include "db/settings/tablesettings.h"
#include "db/users/rights.h"
#include "sql/likewildcards.h"
#include "sql/selectlist.h"
#include "sql/sqlname.h"
#include "util/text/quote.h"
#include "util/text/trim.h"

using namespace Qt::StringLiterals;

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
    sql += u"* FROM "_s + (query.isEmpty() ? QuoteName(table) : u'(' + query + u") AS Offered"_s);
    const ViewQuery parts{.filters = wanted.condition,
                          .recordRules = GetRecordsPermissionWhere(table),
                          .sort = wanted.sort};
    if (const QString where = parts.Where(); !where.isEmpty())
        sql += u" WHERE "_s + where;
    if (!wanted.sort.empty())
        sql += u" ORDER BY "_s + parts.OrderBy();
    return sql;
}

QString TextCondition(const QString& field, const QString& text, bool beginning) {
    const QString pattern = EscapeLike(text);
    return QuoteName(field) + u" LIKE "_s + QuoteValue(beginning ? pattern + u'%' : pattern);
}
