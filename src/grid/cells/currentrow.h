#pragma once

#include <QString>

class GridControl;
class Recordset;

// What is taken from the current row of any grid, or from the marked ones, and what is done to it.

/// The field whose value a choice gives.
struct ChosenField {
    /// Empty: by the type of the field that the choice is for. Numbers get the first numeric column
    /// on screen, all others the current one; without a type it is the first one.
    QString name = {};
    int forType = 0;  ///< ADO type
};
/// The value in the current row or, when rows are marked, in each of them in the order of marking.
/// Without a delimiter only one value is wanted: that of the row marked last. It becomes the
/// current one.
QString GetChosenValues(GridControl& grid, const ChosenField& field, const QString& delimiter);

/// "ID=15" of the current record, "(Пациент ID=15)" with a prefix and brackets. Empty without one.
QString GetRecordIdText(Recordset* rows, const QString& prefix = {}, bool brackets = false);
/// A caption with the current record behind it, "Пациенты (ID=15)"; one that has it stays as it is.
QString AppendRecordIdText(const QString& text, const GridControl& grid);

/// Empties what the user may change in the current row. What tells records apart stays.
void ClearEditableCells(GridControl& grid);
