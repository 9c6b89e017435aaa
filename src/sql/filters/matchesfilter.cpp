/*
 * Tests a field's value in memory. The filter value is turned into text, `ReadFilter` makes a test
 * of it, and the field's value is converted to the field's type and put to that test.
 */
#include "sql/filters/matchesfilter.h"

#include "util/values/typedtext.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// Rules that compare dates pass 0 for a missing date.
bool IsMissing(const QVariant& value, int type) {
    // A text "0" isn't taken for a missing date, only a zero of another type.
    const bool isZero = value.typeId() != QMetaType::QString && value == QVariant(0);
    return !Values::HasValue(value) || (Ado::IsDate(type) && isZero);
}

QString TypedForm(const QVariant& value) {
    if (value.typeId() == QMetaType::Bool)
        return value.toBool() ? u"Да"_s : u"Нет"_s;
    // 1.125 becomes "1,1250", which nobody takes for thousands.
    return Values::TextToEdit(value, {.type = Ado::Currency});
}

}  // namespace

bool MatchesFilter(const QVariant& value, const QString& op, const QVariant& filterValue,
                   const FilterField& field, const FilterOptions& options) {
    const QString typed = IsMissing(filterValue, field.type) ? QString() : TypedForm(filterValue);
    const FieldTest test = ReadFilter(field, op, typed, options);
    if (IsMissing(value, field.type))
        return test.Matches(Values::Null());
    const bool hasType = field.type != Ado::Unknown;
    // A value for which the conversion gives no result is tested as a missing one.
    return test.Matches(hasType ? Values::Convert(value, field.type).value_or(Values::Null())
                                : value);
}
