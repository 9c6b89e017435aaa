#pragma once

#include "data/recordset.h"

#include <QString>
#include <QVariant>

// Row operations for list editors and grids. Those that write return whether they succeeded, and
// leave a failure in `CurrentError::Last()`.

/// Exchanges the values of the current row with its neighbour's and follows them. Keys stay, and so
/// does `fieldToKeep`: a column of ascending numbers. Both rows change or none.
bool MoveRecordUp(Recordset* rows, const QString& fieldToKeep = {});
bool MoveRecordDown(Recordset* rows, const QString& fieldToKeep = {});

struct Renumbering {
    /// Only rows that begin with it are numbered: "Report1", "Report2".
    QString prefix = {};
    int start = 1;
    QString sort = {};
    QString filter = {};
};
bool RenumberRecordsetField(Recordset* rows, const QString& field, const Renumbering& how = {});

/// Deletes all rows, and those of the table when one is named.
bool EmptyRecordset(Recordset* rows, const QString& table = {});

/// Returns the text of an UPDATE that sets one field of one record.
QString UpdateCurrentRecordField(Recordset* rows, const QString& field, const QVariant& value,
                                 const QString& keyField, const QVariant& keyValue);

/// Sets every date field of the current row.
void FillRecordFields(Recordset* rows, const QVariant& value);
