#pragma once

#include "util/values/adotype.h"

#include <QString>
#include <QVariant>

#include <optional>

/// Values travel as QVariant: QString, int, double, bool, QDateTime (in UTC), QByteArray.
/// Null, Empty and "" are three things.
namespace Values {

inline QVariant Null() {
    return QVariant::fromValue(nullptr);
}
inline QVariant Empty() {
    return {};
}
bool IsNull(const QVariant& value);
/// Neither Null nor Empty counts as a value.
bool HasValue(const QVariant& value);

/// The text form: "61,5", "29.02.1992", " 10:15:00" behind a date that is not midnight,
/// "10:15:00" for a bare time, "True" and "False", nothing for Null and Empty.
QString ToText(const QVariant& value);
/// With the fifteen digits that a person means: 0.1 + 0.2 is "0,3".
QString NumberToText(double number);

/// The value as a field of that type holds it, or nothing when it does not convert. A text
/// converts when it reads as the type; True is -1; whole-number types round half to even and
/// refuse what 32 bits (16, 64 by type) cannot hold; money keeps four decimals. Null and Empty
/// stay Null, also for yes/no: a table turns it into False, a list in memory does not.
std::optional<QVariant> Convert(const QVariant& value, int adoType);

/// A value compared as Find, Filter, Sort and SQL compare: texts by `compareText`, numbers and
/// dates by size, a text against a number or date read as that type. Null comes first.
/// Nothing when one side does not read as the other's type.
std::optional<int> Compare(const QVariant& left, const QVariant& right);

}  // namespace Values
