#pragma once

#include <QByteArray>
#include <QString>
#include <QVariant>

#include <variant>

struct sqlite3_value;

/// A value as the file stores it: dates are day numbers, yes/no is -1 and 0.
using StoredValue = std::variant<std::nullptr_t, qint64, double, QString, QByteArray>;

StoredValue ToStored(const QVariant& value);

/// Return the value as the program uses it, converted by the ADO type of its column. Type 0 leaves
/// the value as it is stored. Whole numbers that need more than 32 bits become doubles.
QVariant FromStored(sqlite3_value* value, int type);
QVariant FromStored(qint64 number, int type);
QVariant FromStored(double number, int type);
