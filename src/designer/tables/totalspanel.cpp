/*
 * Edits pairs of a column caption and an operation, where the operation is a named one or an SQL
 * expression behind a "FORMULA: " prefix. Opening a cell fills its list and remembers the
 * operation; changing a cell then adjusts its neighbour, so that a started row gets both halves.
 * The formula entry in the list is a command rather than a value: choosing it restores the
 * remembered operation and asks for an expression, which is written only if it passes the check.
 * SetTotals and Totals carry whole lists into and out of the rows.
 */
#include "designer/tables/totalspanel.h"

#include "db/cdb.h"
#include "db/formulas/formulas.h"
#include "db/settings/formulalabel.h"
#include "grid/cells/valuelists.h"
#include "grid/menus/columnitems.h"
#include "sql/fieldtypes.h"
#include "ui/boxes/inputbox.h"
#include "ui/forms/columndefaults.h"
#include "ui/grid/gridcontrol.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString totalledField = u"Field"_s;
const QString operationField = u"GroupOperation"_s;

const QString askForFormula = u"<Формула...>"_s;
const QString formulaPrefix = u"FORMULA: "_s;

// The names come from the same source as the entries that Operations offers, so a new operation
// appears in both.
QString OperationTip() {
    QStringList names;
    for (const TotalsOperation& each : TotalsOperation::All())
        names += u"%1 (%2)"_s.arg(each.name, each.function);
    return names.join(u", ") + u" или по произвольной формуле"_s;
}

QList<ListColumn> TotalColumns() {
    return {
        {.field = totalledField,
         .caption = u"Поле"_s,
         .width = 2100,
         .onlyListed = true,
         .tip = u"Поле, для которого в итоговой области нужно вывести сводную величину или "
                u"текст"_s},
        {.field = operationField,
         .caption = u"Групповая операция"_s,
         .width = 2400,
         .items = {askForFormula},
         .tip = OperationTip()},
    };
}

QString AskFormula(const QString& proposed) {
    return InputBox({.prompt = u"Введите выражение SQL\n\nПРИМЕРЫ:\n"
                               u"select 'Сумма: ' & SUM(Field) from tblSome\n"
                               u"select 'Среднее: ' & AVG(Field) from tblSome\n"
                               u"select 'Минимум: ' & MIN(Field) from tblSome\n"
                               u"select 'Максимум: ' & MAX(Field) from tblSome\n"
                               u"select 'Количество: ' & COUNT(Field) from tblSome\n"
                               u"select SUM(Field) + 1 from tblSome where ClientID=<ID>"_s,
                     .title = u"Итоговое значение по формуле"_s,
                     .text = proposed});
}

}  // namespace

TotalsPanel::TotalsPanel(const EditedTable& table)
    : ListPanel(u"Totals"_s,
                {u"Итоги"_s, u"Поля, по которым считать итоги:"_s,
                 u"Итоговые значения для заданных полей (сумма, среднее, минимальное, максимальное "
                 u"или по формуле) показываются внизу таблицы. Для одного поля можно определить "
                 u"несколько итоговых значений"_s},
                TotalColumns()),
      m_table(table) {
    AddButton(ListEditor::Button::Add);
    AddButton(ListEditor::Button::Delete);
    AddMoveButtons();
    Column(operationField).SetDataWidth(255);
    OfferColumnMenu(List().Grid(), {.enabled = false});

    connect(&List(), &ListEditor::CellOpening, this, &TotalsPanel::OpenCell);
    connect(&List(), &ListEditor::CurrentChanged, this, &TotalsPanel::FollowCursor);
    connect(&List(), &ListEditor::CellChanged, this, [this](const GridColumn& column) {
        if (column.DataField() == totalledField)
            FollowColumn();
        else
            FollowOperation();
    });
}

void TotalsPanel::SetTotals(const TotalsLines& totals) {
    TextRows rows;
    // The cells follow the order of TotalColumns, and Totals reads them back by index. A change to
    // the order of the columns has to be made in all three places.
    for (const TotalsLine& total : totals)
        rows += {total.column, total.operation};
    List().SetRows(rows);
}

TotalsLines TotalsPanel::Totals() const {
    TotalsLines totals;
    for (const TextRow& row : List().Rows()) {
        // A null QString compares equal to an empty one, so one empty cell of either kind is
        // enough to drop the row.
        if (!row.contains(QString()))
            totals.push_back({.column = row[0], .operation = row[1]});
    }
    return totals;
}

QStringList TotalsPanel::Operations() const {
    const std::vector<EditedTable::Column> columns = m_table.Columns();
    // The cell holds a caption and not a field name, so the search goes by caption. When the cell
    // is empty or matches no column, isText is false and every operation is offered.
    const auto column =
        std::ranges::find(columns, Cell(totalledField), &EditedTable::Column::caption);
    const bool isText = column != columns.end() && IsTextFieldType(column->type);
    QStringList names;
    for (const TotalsOperation& operation : TotalsOperation::All()) {
        if (operation.suitsTexts || !isText)
            names += operation.name.toString();
    }
    // The formula entry stands last, because FollowCursor and FollowColumn take the first entry as
    // the default. It also keeps the list from being empty, which first() requires.
    return names + QStringList{askForFormula};
}

void TotalsPanel::OpenCell(GridColumn& column) {
    // This has to be remembered before the user picks an entry, since FollowOperation finds the
    // cell already overwritten with the new choice.
    m_formerOperation = Cell(operationField);
    FillColumnValueItems(column,
                         column.DataField() == totalledField ? m_table.Captions() : Operations());
}

void TotalsPanel::FollowCursor() {
    // The default is filled in only while the cell's editor is closed, so it doesn't get in the
    // way of typing, and only for a row that already names its column.
    if (IsEditing(operationField) && !List().Grid().EditActive() && !Cell(totalledField).isEmpty())
        SetTextIfEmpty(Column(operationField), Operations().first());
}

void TotalsPanel::FollowColumn() {
    // A formula was written for the former column.
    if (FormulaBehindLabel(Cell(operationField)))
        Column(operationField).SetValue(QString());
    else if (!Cell(totalledField).isEmpty())
        SetTextIfEmpty(Column(operationField), Operations().first());
}

void TotalsPanel::FollowOperation() {
    // An operation chosen in a new row brings the table's first column with it. value(0) gives an
    // empty text when the table has no columns.
    if (Cell(totalledField).isEmpty())
        Column(totalledField).SetValue(m_table.Captions().value(0));
    if (Cell(operationField) != askForFormula)
        return;
    // The former operation goes back before the question is asked, so a refused formula leaves the
    // cell as it was and the entry's own text doesn't remain as an operation.
    Column(operationField).SetValue(m_formerOperation);
    const QString answer = AskFormula(StoredFormula()).trimmed();
    // An answer that already carries the formula label loses it here, so that the prefix added
    // below isn't doubled.
    const QString formula = FormulaBehindLabel(answer).value_or(answer);
    if (CheckFieldFormula(formula, m_table.Name(), true))
        List().SetCell(operationField, formulaPrefix + formula);
}

/// Returns the first formula that is stored for the column of the current row.
QString TotalsPanel::StoredFormula() const {
    // The proposal comes from the database and not from the rows on screen. For a table named
    // "tblA" the setting read is "tblA.Totals".
    const QString stored = CDb::Instance().GetDbSetting(m_table.Name() + u".Totals"_s);
    for (const TotalsLine& total : TotalsFromText(stored)) {
        const std::optional<QString> formula = FormulaBehindLabel(total.operation);
        if (formula && total.column == Cell(totalledField))
            return *formula;
    }
    return {};
}
