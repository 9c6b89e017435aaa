/*
 * Moves through recordsets, finds and counts records, and tells whether an edit is pending. The
 * functions accept closed rows and answer them with no move, false or 0, so callers needn't test
 * first. Those that look through many rows differ: `FindRecordByKey` moves the given rows, while
 * counting by value uses a clone.
 */
#include "db/rows/navigation.h"

#include "db/currenterror.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "sql/text/sqlname.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool HasRows(Recordset* rows) {
    // Compares with 0 because ADO reports -1 when it can't tell the count; such rows may still be
    // moved through.
    return RecordsetIsOpen(rows) && rows->RecordCount() != 0;
}

}  // namespace

void RecordsetMoveFirst(Recordset* rows) {
    if (HasRows(rows))
        rows->MoveFirst();
}

// At either end the row is saved and stays: a step outside the rows and back would empty and fill
// whatever depends on the current row.

void RecordsetMovePrevious(Recordset* rows) {
    if (HasRows(rows))
        Step([&] {
            // The position is taken before the move: on row 1 there is no step back, only
            // `MoveFirst`. The test of `Bof` afterwards brings back rows that have left the first
            // one all the same.
            const qint64 position = rows->AbsolutePosition();
            if (position != 1 && position != Recordset::BeforeFirst)
                rows->MovePrevious();
            if (position == 1 || rows->Bof())
                rows->MoveFirst();
        });
}

void RecordsetMoveNext(Recordset* rows) {
    if (HasRows(rows))
        Step([&] {
            const qint64 position = rows->AbsolutePosition();
            // On row 5 of 5 only `MoveLast` runs; from row 4 `MoveNext` does. If the count is
            // unknown, `Eof` shows after the move that the end was passed.
            const bool isLast = position == rows->RecordCount();
            if (!isLast && position != Recordset::AfterLast)
                rows->MoveNext();
            if (isLast || rows->Eof())
                rows->MoveLast();
        });
}

void RecordsetMoveLast(Recordset* rows) {
    if (HasRows(rows))
        rows->MoveLast();
}

bool FindRecordByKey(Recordset* rows, const QString& field, const QVariant& value) {
    return Guarded(false, [&] {
        if (!RecordsetIsOpen(rows))
            return false;
        const qint64 position = rows->AbsolutePosition();
        // Searches from the first row, not from the current one, and writes the value as a literal
        // that suits the field.
        rows->Find(QuoteName(field) + u'=' + FieldValueToSql(value, rows, field),
                   Recordset::Direction::Forward, Recordset::From::First);
        if (!rows->Eof())
            return true;
        // A failed search ends behind the last row, so the former row is made current again. After
        // a hit the found row stays current.
        rows->SetAbsolutePosition(position);
        return false;
    });
}

int RecordsetPosition(Recordset* rows, const RecordView* view) {
    if (!RecordsetIsOpen(rows) || (view && view->IsAddingRow()))
        return 0;
    // Positions outside the rows are negative marks and become 0, as does a row still being added.
    return int(std::max<qint64>(rows->AbsolutePosition(), 0));
}

Recordset::Edit GetRecordsetEditMode(Recordset* rows) {
    return RecordsetIsOpen(rows) ? rows->EditMode() : Recordset::NoEdit;
}

bool GridHasPendingEdit(const RecordView* view) {
    // Either side can hold the edit: the view while the user types, or the recordset once a value
    // has reached it.
    return view && RecordsetIsOpen(view->Rows()) &&
           (view->IsAddingRow() || view->IsEditing() ||
            GetRecordsetEditMode(view->Rows()) != Recordset::NoEdit);
}

int CountRecords(Recordset* rows) {
    // An unknown count, which is negative, becomes 0.
    return RecordsetIsOpen(rows) ? int(std::max<qint64>(rows->RecordCount(), 0)) : 0;
}

int CountRecords(Recordset* rows, const QString& field, const QStringList& values) {
    return Guarded(0, [&] {
        int count = 0;
        if (!RecordsetIsOpen(rows))
            return count;
        for (const auto all = rows->Clone(); !all->Eof(); all->MoveNext())
            count += values.contains(Values::ToText(all->Fields(field).Value()));
        return count;
    });
}
