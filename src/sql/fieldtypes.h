#pragma once

#include "util/values/adotype.h"

#include <QString>
#include <QVariant>

struct FieldShape {
    QString name;
    int type = 0;  ///< ADO type
    int size = 0;
    bool counter = false;  ///< the database fills in the next number
};

// What the ADO type and the name of a field say about it.

constexpr bool IsTextFieldType(int type) {
    return Ado::IsText(type);
}
constexpr bool IsMemoFieldType(int type) {
    return type == Ado::LongVarChar || type == Ado::LongVarWChar;
}
constexpr bool IsDateFieldType(int type) {
    return Ado::IsDate(type);
}

struct AlsoNumeric {
    bool booleans = false;
    bool dates = false;
};
constexpr bool IsNumericFieldType(int type, AlsoNumeric also = {}) {
    return Ado::IsNumber(type) || (also.booleans && type == Ado::Boolean) ||
           (also.dates && Ado::IsDate(type));
}
constexpr bool IsIntegerFieldType(int type, bool booleans = false) {
    return Ado::IsWhole(type) || (booleans && type == Ado::Boolean);
}

/// Returns true for a field that a view calculates: its name ends in "Calc", with or without digits
/// behind it.
bool IsCalcField(const QString& field);
/// Returns true for a field that holds pictures: its name ends in "Pic", with or without digits
/// behind it.
bool IsPictureField(const QString& field);
/// Returns true for the fields that replication adds to tables. They are never shown.
bool IsReplicationField(const QString& field);
/// Returns true for "ID", "AddTime", "Favorites" and "Dead". They describe the record itself, so
/// they mean something different in every table.
bool IsOwnField(const QString& field);

/// Returns the format for a field whose table sets none.
QString GetFieldFormatByType(int type, const QString& field);

/// Returns the text form of a value (`Values::ToText`), or the default when the value is missing.
/// With `booleanAsDigit` True becomes "1" and False an empty text.
QString VarToText(const QVariant& value, const QString& defaultValue = {},
                  bool booleanAsDigit = false);
