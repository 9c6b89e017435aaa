#pragma once

#include <QByteArray>
#include <QString>
#include <QVariant>

#include <variant>

struct sqlite3_value;

/// Values as they lie in the file: dates are day numbers, yes/no is -1 and 0.
using StoredValue = std::variant<std::nullptr_t, qint64, double, QString, QByteArray>;

StoredValue ToStored(const QVariant& value);

/// The value as the program knows it, by the ADO type of its column; type 0 tells nothing, and
/// the value is taken as it lies there. Whole numbers beyond 32 bits come as double.
QVariant FromStored(sqlite3_value* value, int type);
QVariant FromStored(qint64 number, int type);
QVariant FromStored(double number, int type);
