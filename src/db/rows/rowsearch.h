#pragma once

#include "data/recordset.h"

#include <QString>
#include <QVariant>

/// Goes to the first row whose field has the value and gives another field of it. The first of
/// several values ("12, 15") counts. Without such a row: Empty, behind the last row or on it.
QVariant FindRecordsetValue(Recordset* rows, const QString& field, const QString& value,
                            const QString& returnField = {}, bool elseLast = false);

/// The field in the first row that meets a comparison such as "FieldName='City'".
QVariant LookupRecordsetValue(Recordset* rows, const QString& comparison, const QString& field,
                              const QVariant& defaultValue = {});
/// Sets the field there, or adds to it.
bool AccumulateRecordsetValue(Recordset* rows, const QString& comparison, const QString& field,
                              const QVariant& value, bool add);

/// True also when that can't be told: callers add a row only when there is none. The current row
/// stays.
bool RecordsetRowExists(Recordset* rows, const QString& field, const QString& value,
                        const QString& secondField = {}, const QString& secondValue = {});
bool RecordsetColumnHasValue(Recordset* rows, const QString& field);
/// The first field in which one of the first 20 rows repeats a value.
QString FindRepeatingField(Recordset* rows);

struct ExampleField {
    bool numericFirst = true;
    bool skipKey = false;  ///< the one named "ID"
    bool nonEmptyOnly = true;
};
/// A field of the current row for the examples of formula and template editors.
QString GetExampleFieldName(Recordset* rows, const ExampleField& wanted = {});
