#include "db/queries/subtablequery.h"

#include "db/queries/viewquery.h"
#include "db/schema/linkfields.h"
#include "db/settings/subtabledefinition.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "sql/filters/filtercondition.h"
#include "sql/text/sqlname.h"
#include "util/text/literals.h"
#include "util/values/value.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

/// "OR ..." adds records that are linked to no one, everything else leaves some out.
QString WithCondition(const QString& link, const QString& condition) {
    static const QRegularExpression conjunction(u"^\\s*(AND|OR)\\b"_s,
                                                QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch written = conjunction.match(condition);
    const QString own = condition.sliced(written.capturedLength()).trimmed();
    if (own.isEmpty())
        return link;
    const bool adds = written.captured(1).compare(u"OR", Qt::CaseInsensitive) == 0;
    return link + (adds ? u" OR ("_s : u" AND ("_s) + own + u')';
}

}  // namespace

std::optional<SubTableQuery> SubTableQuery::For(const QString& mainTable, const QString& table,
                                                const SubTableDefinition& definition) {
    const QString field = CDb::Instance().GetFieldByCaptionOrField(table, definition.boundField);
    SubTableQuery query{
        .table = table, .boundField = field, .valueType = GetFieldType(table, field).type};
    if (query.valueType == 0)
        return {};
    if (GetTableFieldNames(table).contains(u"ID"))
        query.key = u"ID"_s;
    if (!definition.isManyToMany)
        return query;
    // The link table is made with the first link.
    const MiddleTable links = GetMiddleTableName(mainTable, table);
    query.valueType = GetFieldType(links.table, links.mainField).type;
    if (!links.mainField.isEmpty())
        query.links = {
            .table = links.table,
            .mainField = links.mainField,
            .boundField = links.mainField == u"MainTableID" ? u"BoundID"_s : u"MainTableID"_s};
    return query;
}

void SubTableQuery::SetMainValue(const QVariant& mainValue) {
    // An empty number would become 0, which rows without a link may hold. Nothing equals NULL.
    const bool isEmpty = Values::ToText(mainValue).isEmpty();
    value = valueType == 0 ? QString() : isEmpty ? u"NULL"_s : ToSqlLiteral(mainValue, valueType);
}

QString SubTableQuery::Where() const {
    if (value.isEmpty())
        return matchesNothing.toString();
    const QString field = links.table.isEmpty()
                              ? QuoteName(boundField)
                              : QuoteName(links.table) + u'.' + QuoteName(links.mainField);
    return JoinConditions(WithCondition(field + u" = "_s + value, addCondition),
                          GetRecordsPermissionWhere(table));
}

QString SubTableQuery::Sql() const {
    QString from = u"* FROM "_s + QuoteName(table);
    if (!links.table.isEmpty())
        from = u"%1.*, %2.* FROM %2 INNER JOIN %1 ON %1.%3 = %2.%4"_s.arg(
            QuoteName(table), QuoteName(links.table), QuoteName(boundField),
            QuoteName(links.boundField));
    QString sql = u"SELECT "_s + from + u" WHERE "_s + Where();
    if (const QString order = ViewQuery{.table = table, .sort = sort, .key = key}.OrderBy();
        !order.isEmpty())
        sql += u" ORDER BY "_s + order;
    return sql;
}
