/*
 * Joins the parts of a view's query into one SELECT; a part that is empty leaves its clause out.
 */
#include "grid/viewquery.h"

#include "sql/sqlname.h"

#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;

QString ViewQuery::Sql() const {
    QStringList order;
    for (const SortField& each : sort)
        order += QuoteName(each.field) + (each.descending ? u" DESC"_s : QString());
    // The key comes last, to break ties. A sort that names it already isn't given it twice.
    if (!key.isEmpty() && std::ranges::find(sort, key, &SortField::field) == sort.end())
        order += QuoteName(key);

    QString sql = u"SELECT * FROM "_s + QuoteName(table);
    if (!recordRules.isEmpty())
        sql += u" WHERE "_s + recordRules;
    if (!order.isEmpty())
        sql += u" ORDER BY "_s + order.join(u", ");
    return sql;
}
