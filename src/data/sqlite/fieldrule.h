#pragma once

#include <QString>
#include <QVariant>

/// The values that a field of a table accepts.
struct FieldRule {
    QString name;
    int type = 0;  ///< ADO type
    int size = 0;  ///< the maximum length of a text; 0 for no limit
    bool nullable = true;
};

/// Converts the value for the field. Null becomes False in a yes/no field. Throws `Mismatch`,
/// `TooLong` or `Required`. All values are converted here, whether they come from SQL or from a
/// recordset.
QVariant ConvertFor(const FieldRule& field, const QVariant& value);
