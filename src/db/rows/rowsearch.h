#pragma once

#include "data/recordset.h"

#include <QString>
#include <QVariant>

/// Goes to the first row whose field has the value and returns another field of it. Of several
/// values ("12, 15") the first is used. Without a match it returns Empty and ends on or after the
/// last row.
QVariant FindRecordsetValue(Recordset* rows, const QString& field, const QString& value,
                            const QString& returnField = {}, bool elseLast = false);

/// Returns the field of the first row that meets a comparison such as "FieldName='City'".
QVariant LookupRecordsetValue(Recordset* rows, const QString& comparison, const QString& field,
                              const QVariant& defaultValue = {});
/// Sets the field in that row, or adds to it.
bool AccumulateRecordsetValue(Recordset* rows, const QString& comparison, const QString& field,
                              const QVariant& value, bool add);

/// Also returns true when the search fails, since callers add a row on false. Does not move the
/// current row.
bool RecordsetRowExists(Recordset* rows, const QString& field, const QString& value,
                        const QString& secondField = {}, const QString& secondValue = {});
bool RecordsetColumnHasValue(Recordset* rows, const QString& field);
/// Returns the first field that has a repeated value within the first 20 rows.
QString FindRepeatingField(Recordset* rows);

struct ExampleField {
    bool numericFirst = true;
    bool skipKey = false;  ///< Skips the field named "ID".
    bool nonEmptyOnly = true;
};
/// Returns a field of the current row to use as an example in formula and template editors.
QString GetExampleFieldName(Recordset* rows, const ExampleField& wanted = {});
