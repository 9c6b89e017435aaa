/*
 * Chooses the key among the fields of the base table, then finds the view's column that shows it
 * by comparing stored names, so a renamed key is still found. `KeyCondition` builds its text from
 * that shown name and its type.
 */
#include "db/tables/keyfield.h"

#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/text/sqlname.h"
#include "util/text/literals.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString StoredKeyOf(const QString& baseTable) {
    const std::vector<FieldShape> fields = FieldsOf(baseTable);
    auto key = std::ranges::find_if(fields, &FieldShape::counter);
    if (key == fields.end())
        key = std::ranges::find_if(
            fields, [](const FieldShape& field) { return Values::SameText(field.name, u"ID"); });
    if (key == fields.end())
        key = fields.begin();
    return key == fields.end() ? QString() : key->name;
}

}  // namespace

QString KeyFieldOf(const QString& table) {
    Connection& connection = CDb::Instance().Con();
    // `GetBaseTable` and `FieldsOf` swallow errors; without this lock a locked database would pass
    // for a table without a key.
    const ReadLock lock(connection);
    const QString baseTable = GetBaseTable(table);
    const QString key = StoredKeyOf(baseTable);
    if (key.isEmpty() || baseTable == table)
        return key;
    // A view that joins its table to itself shows two keys; its own keeps the name.
    QString shown;
    for (const Jet::ResultColumn& column :
         connection.Describe(u"SELECT * FROM "_s + QuoteName(table)).columns) {
        const bool isKey =
            Values::SameText(column.table, baseTable) && Values::SameText(column.field, key);
        // If `tblA.ID` appears first as `Ref` and later as `ID`, `shown` moves from `Ref` to `ID`.
        // Without a column named `ID`, the first match stays.
        if (isKey && (shown.isEmpty() || Values::SameText(column.name, key)))
            shown = column.name;
    }
    return shown;
}

QString KeyCondition(const QString& table, const QVariant& key) {
    const QString field = KeyFieldOf(table);
    if (field.isEmpty())
        throw DbError::ReadOnly(u"В таблице нет поля, по которому различаются записи."_s);
    return QuoteName(field) + u" = "_s +
           ToSqlLiteral(key, GetFieldType(table, field).type, u"NULL");
}
