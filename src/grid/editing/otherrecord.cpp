#include "grid/editing/otherrecord.h"

#include "db/queries/viewquery.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "grid/columns/columnlookup.h"
#include "sql/sqlname.h"
#include "ui/grid/gridcontrol.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

GridColumn* KeyColumnOf(const GridColumn& joined) {
    const QString field = joined.Join().foreignKey;
    return field.isEmpty() ? nullptr : FindFieldColumn(joined.Grid(), field);
}

LookupSource LookupSourceOf(const GridColumn& column, const TableSettings& settings) {
    if (!column.IsJoined())
        return LookupSource::Of(column.DataField(), settings);
    return {.table = column.Join().table, .field = column.Join().field, .onlyListed = true};
}

namespace {

QVariant JoinedValue(const GridColumn& joined, const QVariant& key) {
    if (!Values::HasValue(key))
        return Values::Null();
    const QString table = joined.Join().table;
    const QString keyField = joined.Join().key;
    const QString isKey =
        QuoteName(keyField) + u" = "_s + ToDbLiteral(key, GetFieldType(table, keyField).type);
    // A key that was typed must not bring up a hidden record.
    const QString sql =
        u"SELECT %1 FROM %2 WHERE %3"_s.arg(QuoteName(joined.Join().field), QuoteName(table),
                                            ViewQuery{.table = table, .filters = isKey}.Where());
    return ExecuteSql(sql).value;
}

}  // namespace

void ShowOtherRecord(const GridColumn& changed) {
    const GridColumn* key = changed.IsJoined() ? KeyColumnOf(changed) : &changed;
    const GridControl& grid = changed.Grid();
    for (GridColumn* column : grid.ColumnsInOrder()) {
        // What the user is typing stays.
        const bool isOpen = grid.EditActive() && grid.Col() == column->ColIndex();
        if (column->IsJoined() && !isOpen && key && KeyColumnOf(*column) == key)
            column->SetValue(JoinedValue(*column, key->Value()));
    }
}
