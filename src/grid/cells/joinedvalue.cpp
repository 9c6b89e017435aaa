#include "grid/cells/joinedvalue.h"

#include "db/queries/viewquery.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "sql/text/sqlname.h"
#include "util/text/literals.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

QVariant JoinedValue(const ColumnJoin& join, const QVariant& key) {
    if (!Values::HasValue(key))
        return Values::Null();
    const QString isKey =
        QuoteName(join.key) + u" = "_s + ToSqlLiteral(key, GetFieldType(join.table, join.key).type);
    const QString sql = u"SELECT %1 FROM %2 WHERE %3"_s.arg(
        QuoteName(join.field), QuoteName(join.table),
        ViewQuery{.table = join.table, .filters = isKey}.Where());
    return ExecuteSql(sql).value;
}
