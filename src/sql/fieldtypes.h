#pragma once

#include "util/values/adotype.h"

#include <QString>
#include <QVariant>

struct FieldShape {
    QString name;
    int type = 0;  ///< ADO type
    int size = 0;
    bool counter = false;  ///< the database numbers it
};

// What the ADO type and the name of a field tell about it.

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

/// Worked out by a view: the name ends in "Calc", digits behind it aside.
bool IsCalcField(const QString& field);
/// Holds pictures: the name ends in "Pic", digits behind it aside.
bool IsPictureField(const QString& field);
/// Added to the tables of a replicated database; no user sees it.
bool IsReplicationField(const QString& field);
/// Tells of the record itself, so that it means something else in every table.
bool IsOwnField(const QString& field);

/// How a field is shown until its table says otherwise.
QString GetFieldFormatByType(int type, const QString& field);

/// The text form of a value (`Values::ToText`), the default for a missing or empty one. With
/// `booleanAsDigit` True is "1" and False an empty text.
QString VarToText(const QVariant& value, const QString& defaultValue = {},
                  bool booleanAsDigit = false);
