/*
 * Works out default formulas that use other fields, column by column, and puts the results into
 * the grid's row. `FormulaOverFields` picks the defaults concerned, `Evaluate` computes them under
 * a read lock, and `Ask` lets the user decide where a different number stands already.
 * `ApplyDefaultValues` ties them together and passes over calculated and non-numeric fields.
 */
#include "grid/editing/formuladefaults.h"

#include "db/formulas/formulas.h"
#include "db/tables/fields.h"
#include "ui/boxes/messagebox.h"
#include "ui/grid/gridcontrol.h"
#include "util/text/numbers.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/text/trim.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

/// The formula, when it works with other fields. Other defaults are for new rows alone.
QString FormulaOverFields(const QString& defaultValue) {
    const QString formula = CutAnyPrefix(defaultValue, false, {u"FORMULA:"_s, u"Формула:"_s});
    // No prefix was cut, so the default is no formula.
    if (formula == defaultValue)
        return {};
    static const QStringList totals = {u"*SUM(*"_s, u"*AVG(*"_s,  u"*COUNT(*"_s, u"*MIN(*"_s,
                                       u"*MAX(*"_s, u"*LAST(*"_s, u"*FIRST(*"_s};
    // A SELECT must contain one of the totals, any other formula both brackets: "Формула:[A]*2"
    // gives "[A]*2", while "Формула:1+2" gives nothing.
    const bool isSelect = formula.contains(u"SELECT", Qt::CaseInsensitive);
    const bool works = isSelect ? IsLikeAny(formula, false, totals)
                                : formula.contains(u'[') && formula.contains(u']');
    return works ? formula.trimmed() : QString();
}

/// Throws when the database is locked: the formula would give nothing then, and the row would be
/// saved with an outdated number.
QString Evaluate(const QString& formula, const RecordView& view) {
    const ReadLock lock(CDb::Instance().Con());
    return EvaluateFormula(formula, view.DbTable(), {.view = &view}).value;
}

/// Returns Cancel when the row must not be written.
QMessageBox::StandardButton Ask(const GridColumn& column, const QString& value,
                                const QString& formula) {
    // `arg` belongs to the last literal alone and puts in its three texts at once, so a "%1"
    // within the caption, the value or the formula stays as it is.
    return MsgBox({.text = u"Изменить текущее значение поля "_s +
                           QuoteValue(column.Caption(), u'"') +
                           u" (%1) на %2?\n\nФормула: %3"_s.arg(column.Text(), value, formula),
                   .title = u"Предупреждение"_s,
                   .icon = QMessageBox::Question,
                   .buttons = QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel});
}

}  // namespace

bool ApplyDefaultValues(GridControl& grid, const TableSettings& settings, const RecordView& view) {
    for (GridColumn* column : grid.ColumnsInOrder()) {
        const QString field = column->DataField();
        const QString formula = FormulaOverFields(settings.FieldValue(field, u"DefaultValue"_s));
        const int type = GetFieldTypeInRecordset(grid.DataSource().get(), field);
        if (formula.isEmpty() || IsCalcField(field) || !IsNumericFieldType(type))
            continue;
        const QString value = Evaluate(formula, view);
        const QString now = Values::ToText(column->Value());
        // An empty result leaves the field alone. The rest is compared as numbers, so that another
        // spelling of the same number raises no question. A field with 0 is not empty: a result of
        // 5 makes the user decide.
        if (value.isEmpty() || (!now.isEmpty() && TextToDouble(value) == TextToDouble(now)))
            continue;
        const auto answer = now.isEmpty() ? QMessageBox::Yes : Ask(*column, value, formula);
        // Columns handled before this one keep their new values.
        if (answer == QMessageBox::Cancel)
            return false;
        // After No the loop goes on with the next column. The field is marked only if it took the
        // text.
        if (answer == QMessageBox::Yes && column->SetText(value))
            grid.DataSource()->Fields(field).MarkAutomatic();
    }
    return true;
}
