#include "data/sqlite/fieldrule.h"

#include "data/dberror.h"
#include "util/values/value.h"

QVariant ConvertFor(const FieldRule& field, const QVariant& value) {
    if (!Values::HasValue(value)) {
        if (field.type == Ado::Boolean)
            return false;
        if (!field.nullable)
            throw DbError::Required(field.name);
        return Values::Null();
    }
    const std::optional<QVariant> converted = Values::Convert(value, field.type);
    if (!converted)
        throw DbError::Mismatch(field.name, Values::ToText(value));
    if (Ado::IsText(field.type) && field.size > 0) {
        const QString text = converted->toString();
        if (text.size() > field.size)
            throw DbError::TooLong(field.name, text, field.size);
    }
    return *converted;
}
