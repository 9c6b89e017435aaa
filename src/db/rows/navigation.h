#pragma once

#include "data/recordset.h"
#include "db/recordview.h"

#include <QString>
#include <QStringList>
#include <QVariant>

// Grids, dialogs and reports walk rows that may be missing or closed: nothing happens then, and no
// move ends outside the rows.

void RecordsetMoveFirst(Recordset* rows);
void RecordsetMovePrevious(Recordset* rows);
void RecordsetMoveNext(Recordset* rows);
void RecordsetMoveLast(Recordset* rows);

/// Goes to the first row with that value. False when there is none; the current row stays then.
bool FindRecordByKey(Recordset* rows, const QString& field, const QVariant& value);

/// From 1; 0 without a row and while the view adds one.
int RecordsetPosition(Recordset* rows, const RecordView* view = nullptr);
Recordset::Edit GetRecordsetEditMode(Recordset* rows);
/// The view holds a change that isn't saved yet.
bool GridHasPendingEdit(const RecordView* view);

int CountRecords(Recordset* rows);
/// The rows whose field has one of the texts, letter case included. Null is an empty text.
int CountRecords(Recordset* rows, const QString& field, const QStringList& values);
