/*
 * Converts between the program's `QVariant` and the few kinds of value that SQLite stores.
 * `ToStored` chooses by the variant's own type. `FromStored` also needs the ADO type of the
 * column, because a date or a yes/no comes back as a bare number; texts and blobs ignore that
 * type.
 */
#include "data/sqlite/storedvalue.h"

#include "util/values/date.h"
#include "util/values/value.h"

#include <sqlite3.h>

#include <limits>

StoredValue ToStored(const QVariant& value) {
    switch (value.metaType().id()) {
        // Only these two become Null. A variant that has a type but is null is still converted by
        // its type.
        case QMetaType::UnknownType:
        case QMetaType::Nullptr:
            return nullptr;
        case QMetaType::Bool:
            return qint64(value.toBool() ? -1 : 0);
        case QMetaType::Int:
        case QMetaType::LongLong:
            return value.toLongLong();
        case QMetaType::Double:
            return value.toDouble();
        case QMetaType::QDateTime:
            return Values::ToDayNumber(value.toDateTime());
        case QMetaType::QByteArray:
            return value.toByteArray();
        // Types without a case of their own, such as `QDate`, are stored as text.
        default:
            return value.toString();
    }
}

namespace {

template <class Number>
QVariant NumberFromStored(Number number, int type) {
    if (Ado::IsDate(type)) {
        // A number outside the calendar is shown as a number.
        if (const QDateTime date = Values::FromDayNumber(double(number)); date.isValid())
            return date;
    }
    if (type == Ado::Boolean)
        return number != 0;
    if (Ado::IsText(type))
        return Values::NumberToText(double(number));
    if (Ado::IsFractional(type))
        return double(number);

    // The range is checked first because casting a double outside it to int is undefined; NaN
    // fails here too. In a whole-number column 5.0 becomes the int 5, while 2.5 differs from
    // int(2.5) and remains a double.
    const bool fits = number >= Number(std::numeric_limits<int>::min()) &&
                      number <= Number(std::numeric_limits<int>::max());
    if (fits && Number(int(number)) == number && (std::is_integral_v<Number> || Ado::IsWhole(type)))
        return int(number);
    // An integer beyond 2^53 may lose its last digits here.
    return double(number);
}

}  // namespace

QVariant FromStored(qint64 number, int type) {
    return NumberFromStored(number, type);
}

QVariant FromStored(double number, int type) {
    return NumberFromStored(number, type);
}

QVariant FromStored(sqlite3_value* value, int type) {
    switch (sqlite3_value_type(value)) {
        case SQLITE_INTEGER:
            return FromStored(qint64(sqlite3_value_int64(value)), type);
        case SQLITE_FLOAT:
            return FromStored(sqlite3_value_double(value), type);
        case SQLITE_TEXT: {
            const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
            return QString::fromUtf8(text, sqlite3_value_bytes(value));
        }
        case SQLITE_BLOB: {
            // For an empty blob SQLite returns a null pointer, yet the variant still holds a
            // `QByteArray`.
            const auto* bytes = static_cast<const char*>(sqlite3_value_blob(value));
            return QByteArray(bytes, sqlite3_value_bytes(value));
        }
        default:
            return Values::Null();
    }
}
