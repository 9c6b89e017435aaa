#pragma once

#include "db/recordview.h"
#include "db/settings/formulatext.h"

#include <QString>

struct FormulaOptions {
    /// The record to which [Field] refers. Null means the table's open grid.
    const RecordView* view = nullptr;
    /// Precedes the reason in an error message. If it is empty, errors are not shown.
    QString errorPrefix = {};
    /// Shows errors in a message box instead of the status bar.
    bool showMessage = false;
    /// Picks the row for the names that are left to the database, such as those beside a
    /// sub-select. Without it they mean the first row of the table.
    QString rowCondition = {};
};
struct FormulaResult {
    QString value;
    QString error;
};
/// Evaluates a query, or an expression over the current record, optionally prefixed by "Формула:".
/// The database computes it, so anything valid in a calculated column works. Unless the settings
/// say that an administrator wrote it, it reads only what the user may see.
FormulaResult EvaluateFormula(const FormulaText& formula, const QString& table,
                              const FormulaOptions& options = {});

/// Returns whether a formula may be stored. With `evaluate` it is run and any error is shown;
/// without, any text that isn't blank passes.
bool CheckFieldFormula(const QString& formula, const QString& table, bool evaluate);
/// Does the same for a column of the table's view, and also reports tables that don't exist.
bool CheckCalcFieldFormula(const QString& formula, const QString& table);
void CheckFormulaTablesExist(const QString& text);
