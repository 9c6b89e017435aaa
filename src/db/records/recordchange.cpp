#include "db/records/recordchange.h"

#include "db/tables/fields.h"
#include "util/values/value.h"

#include <algorithm>

namespace {

bool IsSame(const QVariant& left, const QVariant& right) {
    const auto isNo = [](const QVariant& value) { return !value.toBool(); };
    const bool areYesNo = left.typeId() == QMetaType::Bool || right.typeId() == QMetaType::Bool;
    return areYesNo ? isNo(left) == isNo(right) : Values::ToText(left) == Values::ToText(right);
}

}  // namespace

void RecordChange::Add(const QString& field, const QVariant& oldValue, const QVariant& newValue) {
    if (IsSame(oldValue, newValue))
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
