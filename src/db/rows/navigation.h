#pragma once

#include "data/recordset.h"
#include "db/recordview.h"

#include <QString>
#include <QStringList>
#include <QVariant>

// These accept null and closed recordsets and then do nothing. No move ends outside the rows.

void RecordsetMoveFirst(Recordset* rows);
void RecordsetMovePrevious(Recordset* rows);
void RecordsetMoveNext(Recordset* rows);
void RecordsetMoveLast(Recordset* rows);

/// Goes to the first row with that value. Returns false, without moving, when there is none.
bool FindRecordByKey(Recordset* rows, const QString& field, const QVariant& value);

/// Returns the position from 1, or 0 without a current row and while the view is adding one.
int RecordsetPosition(Recordset* rows, const RecordView* view = nullptr);
Recordset::Edit GetRecordsetEditMode(Recordset* rows);
/// Returns whether the view holds an unsaved change.
bool GridHasPendingEdit(const RecordView* view);

int CountRecords(Recordset* rows);
/// Counts the rows whose field equals one of the texts, respecting case. Null counts as an empty
/// text.
int CountRecords(Recordset* rows, const QString& field, const QStringList& values);
