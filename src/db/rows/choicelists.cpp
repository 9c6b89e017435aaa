/*
 * Builds small lists in memory from which a user picks a table or a field. The names come from the
 * table and field collections as texts that hold a caption and a name, and `CreateListRecordset`
 * splits them into two columns. The rows belong to the caller and share nothing with the database.
 */
#include "db/rows/choicelists.h"

#include "db/currenterror.h"
#include "db/rows/navigation.h"
#include "db/tables/fields.h"
#include "sql/fieldtypes.h"
#include "util/text/listedtexts.h"

using namespace Qt::StringLiterals;

namespace {

// One switched-on kind that fits is enough; with no kind switched on no type fits, and the field
// list stays empty.
bool IsOfKind(int type, const FieldKinds& kinds) {
    return (kinds.text && IsTextFieldType(type)) || (kinds.numeric && IsNumericFieldType(type)) ||
           (kinds.boolean && type == Ado::Boolean) || (kinds.date && IsDateFieldType(type)) ||
           (kinds.picture && type == Ado::LongVarBinary);
}

}  // namespace

std::unique_ptr<Recordset> CreateListRecordset(const QStringList& items, const QString& firstField,
                                               const QString& secondField) {
    CurrentError::Last().Clear();
    auto rows = std::make_unique<Recordset>();
    Step([&] {
        // The columns have to be there before the list opens, and rows can be added after that.
        rows->AppendField(firstField, Ado::VarChar);
        if (!secondField.isEmpty())
            rows->AppendField(secondField, Ado::VarChar);
        rows->Open();
        for (const QString& item : items) {
            rows->AddNew();
            if (secondField.isEmpty()) {
                rows->Fields(0).SetValue(item);
            } else {
                rows->Fields(0).SetValue(NameInItem(item));
                rows->Fields(1).SetValue(CaptionInItem(item));
            }
            rows->Update();
        }
        // Adding leaves the last row current, so a control bound to the list would start at its
        // end. An empty list passes through unchanged.
        RecordsetMoveFirst(rows.get());
    });
    return rows;
}

std::unique_ptr<Recordset> GetTableCaptionsRecordset(const QStringList& excluded, bool service) {
    return CreateListRecordset(
        GetTablesCollection({.service = service}, TableItem::CaptionAndName, excluded),
        u"DbTable"_s, u"TableCaption"_s);
}

QStringList GetTableFieldsByKind(const QString& table, const FieldKinds& kinds, TableItem item) {
    QStringList items;
    for (const FieldShape& field : FieldsOf(table.trimmed()))
        if (!IsReplicationField(field.name) && IsOfKind(field.type, kinds))
            items += ItemText(field.name, item, [&] { return CaptionOf(table, field.name); });
    return items;
}

std::unique_ptr<Recordset> GetFieldCaptionsRecordset(const QString& table,
                                                     const FieldKinds& kinds) {
    return CreateListRecordset(GetTableFieldsByKind(table, kinds, TableItem::CaptionAndName),
                               u"Field"_s, u"FieldCaption"_s);
}
