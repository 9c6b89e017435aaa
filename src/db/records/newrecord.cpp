#include "db/records/newrecord.h"

#include "db/currenterror.h"
#include "db/formulas/fielddefaults.h"
#include "db/tables/fields.h"
#include "sql/sqlname.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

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
    // The stored table is asked, because a record that has left a view still exists.
    StoredField parent = GetStoredField(link.parentTable, link.parentField);
    if (parent.field.isEmpty())
        parent = {link.parentTable, link.parentField};
    const QString literal =
        ToDbLiteral(value, GetFieldType(parent.table, parent.field).type, u"NULL");
    const QString sql = u"SELECT TOP 1 1 FROM %1 WHERE %2 = %3"_s.arg(
        QuoteName(parent.table), QuoteName(parent.field), literal);
    if (!Values::HasValue(CDb::Instance().Con().QueryValue(sql)))
        throw DbError(DbError::Kind::RowGone,
                      u"Запись не сохранена: главная запись, к которой она относится, удалена "
                      u"другим пользователем."_s);
}
