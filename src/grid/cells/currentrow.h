#pragma once

#include <QString>

class GridControl;
class Recordset;

// Operations on the current row or the marked rows of any grid.

/// Says which field's value a pick list returns.
struct ChosenField {
    /// If it is empty, `forType` decides: a numeric type takes the first numeric column on screen,
    /// any other type the current column, and no type the first column.
    QString name = {};
    int forType = 0;  ///< The ADO type of the field that receives the value.
};
/// Returns the value in the current row, or those in the marked rows in the order of marking.
/// Without a delimiter it goes to the row marked last and returns only that value.
QString GetChosenValues(GridControl& grid, const ChosenField& field, const QString& delimiter);

/// Returns "ID=15" for the current record, or "(Пациент ID=15)" with a prefix and brackets. Returns
/// an empty text without a record.
QString GetRecordIdText(Recordset* rows, const QString& prefix = {}, bool brackets = false);
/// Appends the current record's key to a caption, unless it is already there: "Пациенты (ID=15)".
QString AppendRecordIdText(const QString& text, const GridControl& grid);

/// Clears the cells of the current row that the user may change, except those that identify the
/// record.
void ClearEditableCells(GridControl& grid);
