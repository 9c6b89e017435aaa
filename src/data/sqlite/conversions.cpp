#include "data/sqlite/fieldrule.h"
#include "data/sqlite/functiontables.h"
#include "util/values/date.h"
#include "util/values/number.h"
#include "util/values/value.h"

namespace {

std::variant<sqlite3_value*, QString> Text(TypedValue value) {
    if (sqlite3_value_type(value.value) == SQLITE_TEXT)
        return value.value;
    return Values::ToText(value.ToVariant());
}

/// Returns null when the text can't be read as that type.
template <int type>
StoredValue Read(QString text) {
    const std::optional<QVariant> value = Values::Convert(text, type);
    return value ? ToStored(*value) : nullptr;
}

bool IsNumeric(TypedValue value) {
    if (Ado::IsText(value.type))
        return Values::ReadNumber(value.ToVariant().toString()).has_value();
    return !value.IsNull() && (Ado::IsNumber(value.type) || value.type == Ado::Boolean);
}

bool IsDate(TypedValue value) {
    if (Ado::IsText(value.type))
        return Values::ReadDate(value.ToVariant().toString()).has_value();
    return !value.IsNull() && Ado::IsDate(value.type);
}

/// Returns whether the field can store the value without conversion. May return false for some that
/// it could.
bool Fits(TypedValue value, qint64 fieldType, qint64 size) {
    switch (sqlite3_value_type(value.value)) {
        case SQLITE_TEXT:
            // Every character has at least one byte.
            return Ado::IsText(int(fieldType)) && sqlite3_value_bytes(value.value) <= size;
        case SQLITE_INTEGER: {
            const qint64 number = sqlite3_value_int64(value.value);
            return value.type == fieldType &&
                   (fieldType == Ado::Boolean ? number == 0 || number == -1
                                              : number == int(number));
        }
        case SQLITE_FLOAT:
            return value.type == fieldType && fieldType == Ado::Double;
        default:
            return false;
    }
}

/// Converts between texts and numbers or dates without a `QVariant`, which saves much time when a
/// whole column changes its type. Returns null for other types and for values that don't fit.
std::optional<StoredValue> ConvertDirectly(TypedValue value, int fieldType, qint64 size) {
    const int stored = sqlite3_value_type(value.value);
    if (stored == SQLITE_TEXT && fieldType == Ado::Double)
        return Values::ReadNumber(QString::fromUtf8(TextOf(value.value)));
    if (stored == SQLITE_TEXT && Ado::IsDate(fieldType)) {
        if (const auto date = Values::ReadDate(QString::fromUtf8(TextOf(value.value))))
            return Values::ToDayNumber(*date);
    } else if ((stored == SQLITE_INTEGER || stored == SQLITE_FLOAT) && Ado::IsText(fieldType)) {
        QString text = Values::ToText(value.ToVariant());
        if (size == 0 || text.size() <= size)
            return text;
    }
    return {};
}

std::variant<sqlite3_value*, StoredValue> Store(TypedValue value, qint64 fieldType, qint64 size,
                                                bool nullable, const QString& field) {
    if (Fits(value, fieldType, size))
        return value.value;
    if (std::optional<StoredValue> converted = ConvertDirectly(value, int(fieldType), size))
        return std::move(*converted);
    return ToStored(ConvertFor({field, int(fieldType), int(size), nullable}, value.ToVariant()));
}

constexpr SqlFunction conversions[] = {
    DefineSql<Text>("jet_text"),
    DefineSql<Text>("jet_format"),  // without a pattern
    DefineSql<Read<Ado::Double>>("jet_number"),
    DefineSql<Read<Ado::Date>>("jet_date"),
    DefineSql<Read<Ado::Boolean>>("jet_boolean"),
    DefineSql<IsNumeric, Nulls::ArePassed>("jet_isnumeric"),
    DefineSql<IsDate, Nulls::ArePassed>("jet_isdate"),
    DefineSql<Store, Nulls::ArePassed>("jet_store"),
};

}  // namespace

std::span<const SqlFunction> Conversions() {
    return conversions;
}
