/*
 * Shows a table's colour rules as rows of a five-column list and reads them back. SetRules and
 * ToRule pass the cells by position, so both depend on the column order of RuleColumns. The list's
 * signals drive the rest: opening a cell fills its choices or refuses it, a change adjusts the
 * dependent cells and commits the row, and moving the cursor decides whether the colour column is
 * seen. Check is meant to run before storing, with the rules stored so far, and stops at the first
 * rule that doesn't fit.
 */
#include "designer/tables/colourrulespanel.h"

#include "db/formulas/filters.h"
#include "db/formulas/recordcondition.h"
#include "db/settings/tablesettings.h"
#include "grid/cells/valuelists.h"
#include "grid/columns/layoutstore.h"
#include "grid/menus/columnitems.h"
#include "ui/boxes/filedialogs.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/colours.h"
#include "ui/looks/icons.h"
#include "util/messages.h"
#include "util/text/numbers.h"

#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// These names tie the columns of RuleColumns to the calls of Column() and Cell(). A name used
// there without a column of that name would find nothing to work on.
const QString propertyField = u"PropertyName"_s;
const QString colourField = u"Color"_s;
const QString columnField = u"Field"_s;
const QString opField = u"Op"_s;
const QString valueField = u"Value"_s;

/// Can be seen both as a text and behind one.
const QString orange = u"33023"_s;
/// The colour that is stored with a rule for bold text.
const QString white = u"16777215"_s;

// The order here is also the order of the cells in SetRules and ToRule, so a column can't be moved
// or inserted without changing both. An item such as "FontBold|Жирный шрифт" pairs the value kept
// in the rule with the text shown for it.
QList<ListColumn> RuleColumns() {
    return {
        {.field = propertyField,
         .caption = u"Свойство"_s,
         .width = 1950,
         .items = {u"ForeColor|Цвет шрифта"_s, u"BackColor|Цвет фона"_s,
                   u"FontBold|Жирный шрифт"_s},
         .onlyListed = true,
         .defaultValue = ColourRule::textColour.toString(),
         .tip = u"Выделять запись цветом шрифта или цветом фона или жирным шрифтом"_s},
        {.field = colourField,
         .caption = u"Цвет"_s,
         .width = 900,
         .defaultValue = orange,
         .tip = u"Каким именно цветом выделять"_s},
        {.field = columnField,
         .caption = u"Поле"_s,
         .width = 2100,
         .onlyListed = IsOnForUser(u"FilterLookups"_s),
         .tip = u"Поле, записи в котором выделять цветом при условии"_s},
        {.field = opField,
         .caption = u"Условие"_s,
         .width = 1650,
         .onlyListed = true,
         .defaultValue = u"="_s,
         .tip = u"Условие, при котором выделять записи цветом, например = или <>"_s},
        {.field = valueField,
         .caption = u"Значение"_s,
         .tip = u"Значение, с которым происходит сравнение"_s},
    };
}

// Needs a row of five cells. For example, {"ForeColor", "33023", "Сумма", ">", "100"} becomes a
// rule with colour 33023 on the column "Сумма".
ColourRule ToRule(const TextRow& row) {
    return {.property = row[0],
            .colour = TextToLong(row[1]),
            .column = row[2],
            .op = row[3],
            .value = row[4]};
}

}  // namespace

ColourRulesPanel::ColourRulesPanel(const EditedTable& table)
    : ListPanel(u"Colorize"_s,
                {u"Цветовыделение"_s, u"Выделение строк заданным цветом при условии:"_s,
                 u"Правила выделения записей заданным цветом при условии. Можно задать цвет шрифта "
                 u"или цвет фона, а также жирный шрифт для всей записи"_s},
                RuleColumns()),
      m_table(table) {
    AddButton(ListEditor::Button::Add);
    AddButton(ListEditor::Button::Delete);
    AddMoveButtons();
    Column(colourField).SetCellButton(QIcon());
    Column(colourField).SetFetchStyle(true);
    Column(valueField).SetDataWidth(255);
    // The same setting limits the field column to its list in RuleColumns. FillList only fills
    // combos, so the value column gets its choices through this line.
    if (IsOnForUser(u"FilterLookups"_s))
        Column(valueField).Items().SetPresentation(ValueItems::Combo);
    // The colour column is kept out of the menu because FollowCursor shows and hides it.
    OfferColumnMenu(List().Grid(), {.without = colourField});

    connect(&List(), &ListEditor::CellOpening, this, &ColourRulesPanel::OpenCell);
    connect(&List(), &ListEditor::CellChanged, this, &ColourRulesPanel::FollowChange);
    connect(&List(), &ListEditor::CurrentChanged, this, &ColourRulesPanel::FollowCursor);
    connect(&List(), &ListEditor::CellButtonClicked, this, &ColourRulesPanel::ChooseColour);
    connect(&List(), &ListEditor::CellStyleWanted, this,
            [this](GridColumn&, int row, GridStyle& style) { StyleColourCell(row, style); });
}

// Colours become decimal text, which TextToLong turns back into a number in ToRule.
void ColourRulesPanel::SetRules(const ColourRules& rules) {
    TextRows rows;
    for (const ColourRule& rule : rules)
        rows += {rule.property, QString::number(rule.colour), rule.column, rule.op, rule.value};
    List().SetRows(rows);
}

ColourRules ColourRulesPanel::Rules() const {
    ColourRules rules;
    for (const TextRow& row : List().Rows()) {
        if (const ColourRule rule = ToRule(row); !rule.column.isEmpty())
            rules.push_back(rule);
    }
    return rules;
}

// Stops at the first unfit rule, makes its row current and names it by its position counted from
// 1, so index 2 is reported as rule 3.
bool ColourRulesPanel::Check(const ColourRules& stored) {
    // Walks the rows and not Rules(), which drops rules without a column. With such a rule in row
    // 0, an index into Rules() would point one row too high.
    const TextRows rows = List().Rows();
    for (int row = 0; row < rows.size(); ++row) {
        const ColourRule rule = ToRule(rows[row]);
        const FilterField field =
            GetFilterField(m_table.Name(), m_table.Filtered().FieldOf(rule.column));
        // An unfit value that was stored earlier doesn't keep the user from storing other changes.
        // Once any part of that rule is edited it no longer equals its stored form and is judged.
        if (rule.column.isEmpty() || std::ranges::find(stored, rule) != stored.end() ||
            IsReadableRuleValue(field, rule.op, rule.value))
            continue;
        List().ReplaceRows(rows, row);
        List().setFocus();
        Messages::Installed().ShowMessage(
            u"%1, правило %2:\n%3"_s.arg(title(), QString::number(row + 1),
                                         UnfitRuleText(rule.column, rule.op, rule.value)),
            Messages::Icon::Warning);
        return false;
    }
    return true;
}

void ColourRulesPanel::LoadLayout() {
    LoadGridColVisible(List().Grid(), {.registry = true});
    LoadGridColWidths(List().Grid(), {.registry = true});
}

void ColourRulesPanel::SaveLayout() {
    // This column comes and goes with the current rule, not by the user's choice.
    Column(colourField).SetVisible(true);
    SaveGridColVisible(List().Grid(), {.registry = true});
    SaveGridColWidths(List().Grid(), {.registry = true});
}

void ColourRulesPanel::OpenCell(GridColumn& column, QChar, bool& cancel) {
    if (column.DataField() == colourField) {
        // A text typed here would be read as the number of black, and hide the rows it colours.
        cancel = true;
        Messages::Installed().ShowNotice(u"Цвет выбирают кнопкой в ячейке"_s, 3);
        return;
    }
    // Which operators and values can be offered depends on the field, so both cells stay closed
    // until the row has one.
    const bool dependsOnField = column.DataField() == opField || column.DataField() == valueField;
    cancel = dependsOnField && Cell(columnField).isEmpty();
    if (cancel)
        Messages::Installed().ShowNotice(u"Сначала выберите поле"_s, 3);
    else
        FillList(column);
}

// The lists are filled on demand, since they depend on the current row: from OpenCell for the cell
// being opened, and from FollowChange for the operators of a newly chosen field.
void ColourRulesPanel::FillList(GridColumn& column) {
    if (!column.Items().IsCombo())
        return;
    if (column.DataField() == columnField)
        FillColumnValueItems(column, m_table.Captions());
    else if (column.DataField() == opField)
        FillFilterOperators(List().Grid(), m_table.Filtered());
    else if (column.DataField() == valueField)
        FillFilterValueList(List().Grid(), m_table.Filtered());
}

void ColourRulesPanel::FollowChange(const GridColumn& column) {
    if (column.DataField() == columnField) {
        GridColumn& op = Column(opField);
        FillList(op);
        // An operator that the new field doesn't offer falls back to "=", while one that it does
        // offer is kept.
        if (op.Items().Find(op.Value()) < 0)
            op.SetValue(u"="_s);
    } else if (column.DataField() == propertyField) {
        // Switching to bold stores 16777215. Switching back to a text or background colour finds
        // that number and puts 33023 in its place, so the rule doesn't paint in white. Another
        // colour, such as 255, is left alone when the property changes between text and
        // background.
        if (Cell(propertyField) == ColourRule::bold)
            Column(colourField).SetValue(white);
        else if (Cell(colourField) == white)
            Column(colourField).SetValue(orange);
    }
    // Only a written row is drawn with its colour.
    if (List().Commit())
        FollowCursor();
}

// Also called after a commit, because the property can change without the cursor leaving the row.
void ColourRulesPanel::FollowCursor() {
    Column(colourField).SetVisible(Cell(propertyField) != ColourRule::bold);
}

void ColourRulesPanel::ChooseColour() {
    if (!IsEditing(colourField))
        return;
    // A negative result leaves the cell alone, while 0 is accepted because it is black.
    if (const int colour = ShowDialogColor({}); colour >= 0) {
        Column(colourField).SetText(QString::number(colour));
        // Called directly so that the chosen colour is committed with its row.
        FollowChange(Column(colourField));
    }
}

// Reads the row being drawn, which need not be the current one. The data source counts rows from
// 1, so row 0 is read as ValueAt(1, ...).
void ColourRulesPanel::StyleColourCell(int row, GridStyle& style) const {
    const auto text = [&](const QString& field) {
        return List().Grid().DataSource()->ValueAt(row + 1, Column(field).ColIndex()).toString();
    };
    if (text(propertyField) == ColourRule::bold)
        style.background = GetIcon(u"imgHatchBackground"_s);
    else
        style.backColor = ToColor(TextToLong(text(colourField)));
    // A blank picture stands in place of the colour's number.
    style.picture = GetIcon(u"imgHatchForeground"_s);
    style.pictureAt = GridStyle::PictureAt::PictureAlone;
}
