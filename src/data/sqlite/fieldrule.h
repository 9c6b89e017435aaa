#pragma once

#include <QString>
#include <QVariant>

/// What a field of a table accepts.
struct FieldRule {
    QString name;
    int type = 0;  ///< ADO type
    int size = 0;  ///< characters of a text; 0: any number
    bool nullable = true;
};

/// The value as the field keeps it; yes/no is never Null. Raises `Mismatch`, `TooLong` or
/// `Required`. SQL, literals and recordsets all write through it.
QVariant ConvertFor(const FieldRule& field, const QVariant& value);
