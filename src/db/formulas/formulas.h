#pragma once

#include "db/recordview.h"

#include <QString>

struct FormulaOptions {
    /// The record that [Field] means; without one, that of the table's open grid.
    const RecordView* view = nullptr;
    /// Stands before the reason in what the user is told; without it nothing is told.
    QString errorPrefix = {};
    /// In a box, not as status.
    bool showMessage = false;
    /// For formulas that any user can type: what is hidden from the user can't be read.
    bool underUserRules = false;
    /// Picks the row for the names that are left to the database, such as those beside a
    /// sub-select. Without it they mean the first row of the table.
    QString rowCondition = {};
};
struct FormulaResult {
    QString value;
    QString error;
};
/// The value of an expression over the current record, or of a query. The database computes it, so
/// a formula can be whatever a calculated column can be. "Формула:" may stand in front.
FormulaResult EvaluateFormula(const QString& formula, const QString& table,
                              const FormulaOptions& options = {});

/// Whether a formula may be stored. Without `evaluate` any text passes that isn't blank; else the
/// user is told what is wrong with it.
bool CheckFieldFormula(const QString& formula, const QString& table, bool evaluate);
/// The same for a column of the table's view. Also names the tables that there aren't.
bool CheckCalcFieldFormula(const QString& formula, const QString& table);
void CheckFormulaTablesExist(const QString& text);
