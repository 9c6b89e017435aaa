#include "db/records/recordchange.h"

#include "data/recordset.h"
#include "db/tables/fields.h"
#include "sql/fieldtypes.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool IsSame(const QVariant& left, const QVariant& right) {
    const auto isNo = [](const QVariant& value) { return !value.toBool(); };
    const bool areYesNo = left.typeId() == QMetaType::Bool || right.typeId() == QMetaType::Bool;
    return areYesNo ? isNo(left) == isNo(right) : Values::ToText(left) == Values::ToText(right);
}

/// A view may begin with another table's key.
QString KeyFieldOf(Recordset& rows) {
    if (RecordsetHasField(&rows, u"ID"_s))
        return u"ID"_s;
    const QString first = rows.Fields(0).Name();
    return first.endsWith(u"ID", Qt::CaseInsensitive) ? first : QString();
}

}  // namespace

void RecordChange::Add(const QString& field, const QVariant& oldValue, const QVariant& newValue) {
    if (IsPictureField(field) || IsCalcField(field) || IsSame(oldValue, newValue))
        return;
    if (IsPasswordField(table, field))
        fields.push_back({field});
    else
        fields.push_back({field, oldValue, newValue});
}

const RecordChange::FieldChange* RecordChange::Find(const QString& field) const {
    const auto found = std::ranges::find(fields, field, &FieldChange::field);
    return found == fields.end() ? nullptr : &*found;
}

RecordChange GetRecordChange(const RecordView& grid) {
    Recordset& rows = *grid.Rows();
    RecordChange change{.table = grid.DbTable(),
                        .baseTable = grid.BaseDbTable(),
                        .keyField = KeyFieldOf(rows),
                        .isNew = rows.EditMode() == Recordset::NewRow};
    if (!change.isNew)
        change.key = GetRecordKey(rows);
    for (int i = 0; i < rows.FieldCount(); ++i) {
        const Field& field = rows.Fields(i);
        change.Add(field.Name(), field.OriginalValue(), field.Value());
    }
    return change;
}

qint64 GetRecordKey(Recordset& rows) {
    const QString key = KeyFieldOf(rows);
    return key.isEmpty() ? 0 : rows.Fields(key).Value().toLongLong();
}
