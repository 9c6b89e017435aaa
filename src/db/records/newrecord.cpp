#include "db/records/newrecord.h"

#include "db/currenterror.h"
#include "db/formulas/fielddefaults.h"
#include "db/schema/views.h"
#include "db/tables/fields.h"
#include "sql/text/sqlname.h"
#include "util/text/literals.h"
#include "util/values/compare.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// The stored table is asked, because a record that has left a view still exists.
bool HasRecordWith(const QString& table, const QString& field, const QVariant& value) {
    StoredField stored = GetStoredField(table, field);
    if (stored.field.isEmpty())
        stored = {table, field};
    const QString literal =
        ToSqlLiteral(value, GetFieldType(stored.table, stored.field).type, u"NULL");
    const QString sql = u"SELECT TOP 1 1 FROM %1 WHERE %2 = %3"_s.arg(
        QuoteName(stored.table), QuoteName(stored.field), literal);
    return Values::HasValue(CDb::Instance().Con().QueryValue(sql));
}

}  // namespace

void FillDefaults(const QString& table, Recordset& rows, const RecordView& view,
                  const std::function<void(const QString& field)>& filled) {
    // Without the lock, a default that can't be read would look like no default.
    const ReadLock lock(CDb::Instance().Con());
    for (int i = 0; i < rows.FieldCount(); ++i) {
        Field& field = rows.Fields(i);
        const QString name = field.Name();
        if (field.IsAssigned() || !field.Writable() || name == u"ID" || IsCalcField(name))
            continue;
        const QString value = GetDefaultValue(table, name, &view);
        if (value.isEmpty() || !Step([&] { field.SetValue(value); }))
            continue;
        field.MarkAutomatic();
        if (filled)
            filled(name);
    }
}

void RequireParent(const ParentLink& link, const QVariant& value) {
    if (!HasRecordWith(link.parentTable, link.parentField, value))
        throw DbError(DbError::Kind::RowGone,
                      u"Запись не сохранена: главная запись, к которой она относится, удалена "
                      u"другим пользователем."_s);
}

std::optional<JoinedColumn> FindJoinedColumn(const QString& view, const Field& foreignKey) {
    if (!Ado::IsWhole(foreignKey.Type()))
        return {};
    const QString sql = GetViewDefinition(view);
    for (const QString& column : GetTableFieldNames(view)) {
        if (!IsCalcField(column))
            continue;
        const ViewFieldSource join = GetViewFieldSource(sql, column);
        if (join && Values::SameText(join.foreignKey, foreignKey.Column().field) &&
            GetFieldType(join.otherTable, join.otherTableKey).counter)
            return JoinedColumn{column, join};
    }
    return {};
}

void RequireJoinedRecord(const QString& view, const Field& foreignKey) {
    if (!Ado::IsWhole(foreignKey.Type()) || foreignKey.Value().toLongLong() == 0)
        return;
    const std::optional<JoinedColumn> joined = FindJoinedColumn(view, foreignKey);
    if (joined &&
        !HasRecordWith(joined->source.otherTable, joined->source.otherTableKey, foreignKey.Value()))
        throw DbError(
            DbError::Kind::Other,
            u"Запись не сохранена: в поле \"%1\" выбрана запись, которой нет. "
            u"Возможно, её удалил другой пользователь."_s.arg(CaptionOf(view, joined->column)));
}
