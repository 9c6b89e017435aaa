#pragma once

#include "util/values/adotype.h"

#include <QString>
#include <QVariant>

#include <optional>

/// The program holds values as QVariant: QString, int, double, bool, QDateTime (in UTC) or
/// QByteArray. Null, Empty and an empty text are three different values.
namespace Values {

inline QVariant Null() {
    return QVariant::fromValue(nullptr);
}
inline QVariant Empty() {
    return {};
}
bool IsNull(const QVariant& value);
/// Returns false for Null and Empty.
bool HasValue(const QVariant& value);

/// Returns the value as text, such as "61,5", "29.02.1992", "29.02.1992 10:15:00", "True" and
/// "False". Midnight is left out, and so is the date of a bare time. Null and Empty give an empty
/// text.
QString ToText(const QVariant& value);
/// Writes at most fifteen digits, so that 0.1 + 0.2 gives "0,3".
QString NumberToText(double number);

/// Returns the value as a field of that type holds it, or null when it can't be converted. True
/// becomes -1; whole-number types round half to even and refuse numbers that do not fit into their
/// 16, 32 or 64 bits; money keeps four decimals. Null and Empty become Null, also for yes/no
/// fields: tables store that as False, lists in memory do not.
std::optional<QVariant> Convert(const QVariant& value, int adoType);

/// Compares two values as Find, Filter, Sort and SQL do: texts by `compareText`, numbers and dates
/// by size. A text is read as a number or date when the other value is one; when that fails, the
/// result is null. Null comes first.
std::optional<int> Compare(const QVariant& left, const QVariant& right);

}  // namespace Values
