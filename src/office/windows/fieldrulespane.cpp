/*
 * Shows the export rules of one field of a table in a grid, lets the user edit them and puts them
 * back among the rules of the other fields. `m_rules` has the whole list, while the editor has the
 * newer rows of the field that is shown, and `Rules` joins the two. Moving to another field
 * therefore commits the open cell, takes that joined list and only then loads the new rows.
 * Signals of the editor fill the lists of a cell as it opens and fit the operator, the parameter
 * columns and the colour to the row.
 */
#include "office/windows/fieldrulespane.h"

#include "db/tables/fields.h"
#include "grid/cells/valuelists.h"
#include "grid/dialogs/listeditor.h"
#include "grid/filters/filterlists.h"
#include "sql/filters/filteroperator.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/find.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/colours.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The action whose first parameter is a colour number. It gives that cell a button and a painted
// background.
const QString ColourAction = u"FieldByColor"_s;

// The order is that of the texts in each row: `ShowFieldRules` writes them and `Rules` reads them
// back by index, so a column that moves here has to move there too.
QList<ListColumn> RuleColumns() {
    QStringList actions;
    for (const ExportFieldAction& action : ExportFieldActions())
        actions += u"%1|%2"_s.arg(action.code, action.caption);
    return {{.field = u"Field"_s, .caption = u"Поле"_s, .width = 1700, .onlyListed = true},
            {.field = u"Op"_s,
             .caption = u"Условие"_s,
             .width = 1300,
             .onlyListed = true,
             .defaultValue = u"="_s},
            {.field = u"Value"_s, .caption = u"Значение"_s},
            {.field = u"Action"_s,
             .caption = u"Действие"_s,
             .width = 3500,
             .items = actions,
             .onlyListed = true},
            {.field = u"Param1"_s, .caption = u"Параметр 1"_s, .width = 1300},
            {.field = u"Param2"_s, .caption = u"Параметр 2"_s, .width = 1300}};
}

// An empty heading means that the action doesn't use this parameter, so the column is hidden.
void ShowParameter(GridColumn& column, QStringView heading) {
    column.SetVisible(!heading.isEmpty());
    if (!heading.isEmpty())
        column.SetCaption(heading.toString());
}

}  // namespace

// The editor stays without rows until `ShowFieldRules` names a field. Until then `Rules` returns
// the list given here.
FieldRulesPane::FieldRulesPane(const QString& table, const ExportFieldRules& rules)
    : m_table(table),
      m_rules(rules),
      lblFieldsRools(Named<QLabel>("lblFieldsRools", u"Правила экспорта поля:"_s)),
      m_editor(new ListEditor("grdFieldsRools", u"Правила экспорта поля"_s, RuleColumns())) {
    setObjectName("picFieldsRools");
    lblFieldsRools->setTextFormat(Qt::PlainText);
    QPushButton* add = m_editor->MakeButton(ListEditor::Button::Add);
    QPushButton* remove = m_editor->MakeButton(ListEditor::Button::Delete);
    add->setObjectName("cmdFieldsRoolsAdd");
    remove->setObjectName("cmdFieldsRoolsDelete");
    auto* layout = new QGridLayout(this);
    layout->setContentsMargins({});
    layout->setColumnStretch(0, 1);
    layout->addWidget(lblFieldsRools, 0, 0);
    layout->addWidget(add, 0, 1);
    layout->addWidget(remove, 0, 2);
    layout->addWidget(m_editor, 1, 0, 1, 3);
    m_editor->setMinimumHeight(80);

    FillColumnWithFieldCaptions(m_editor->Column(u"Field"_s), table,
                                {.translate = true, .withId = true});
    m_editor->Column(u"Value"_s).Items().SetPresentation(ValueItems::Combo);
    m_editor->Column(u"Param1"_s).SetFetchStyle(true);
    connect(m_editor, &ListEditor::CellOpening, this, &FieldRulesPane::FillList);
    connect(m_editor, &ListEditor::CellChanged, this, &FieldRulesPane::FollowChange);
    connect(m_editor, &ListEditor::CurrentChanged, this, &FieldRulesPane::SetRuleParameterColumns);
    connect(m_editor, &ListEditor::CellButtonClicked, this, &FieldRulesPane::ChooseColour);
    connect(m_editor, &ListEditor::CellStyleWanted, this,
            [this](GridColumn&, int row, GridStyle& style) { PaintColour(row, style); });
}

bool FieldRulesPane::ShowFieldRules(const QString& field, const QString& caption) {
    if (field == m_field)
        return true;
    if (!Commit())
        return false;
    // Has to run before `m_field` changes: `Rules` files the rows of the editor under `m_field`,
    // and would else give the old field's rows to the new one.
    m_rules = Rules();
    m_field = field;
    lblFieldsRools->setText(u"Правила экспорта поля \"%1\":"_s.arg(caption));
    TextRows rows;
    // `roolField` tells whose rule it is, while `field` is the one that the condition tests.
    for (const ExportFieldRule& rule : m_rules.rules) {
        if (rule.roolField == field)
            rows += TextRow{rule.field, rule.op, rule.value, rule.action, rule.param1, rule.param2};
    }
    m_editor->SetRows(rows);
    return true;
}

bool FieldRulesPane::Commit() {
    return m_editor->Commit();
}

ExportFieldRules FieldRulesPane::Rules() const {
    if (m_field.isEmpty())
        return m_rules;
    ExportFieldRules all = m_rules;
    const auto isShown = [this](const ExportFieldRule& rule) { return rule.roolField == m_field; };
    // An index, as erasing and inserting would make an iterator invalid. Nothing before the first
    // match is erased, so the index still holds afterwards. With rules of A, B, B, C and B shown,
    // it is 1, and three edited rows go to 1, 2 and 3, between A and C. A field without rules gets
    // the size of the list, so its rows go to the end.
    auto place = std::ranges::find_if(all.rules, isShown) - all.rules.begin();
    std::erase_if(all.rules, isShown);
    for (const TextRow& row : m_editor->Rows())
        all.rules.insert(all.rules.begin() + place++,
                         {m_field, row[0], row[1], row[2], row[3], row[4], row[5]});
    return all;
}

void FieldRulesPane::FillList(GridColumn& column) {
    if (column.DataField() == u"Op")
        FillFilterOperators(m_editor->Grid(), {m_table});
    else if (column.DataField() == u"Value")
        FillFilterValueList(m_editor->Grid(), {m_table});
}

void FieldRulesPane::FollowChange(GridColumn& column) {
    if (column.DataField() == u"Action")
        SetRuleParameterColumns();
    if (column.DataField() != u"Field")
        return;
    // An operator that the new field's type also knows is kept. Another one falls back to "=", the
    // same as in a new row.
    GridColumn& op = m_editor->Column(u"Op"_s);
    const int type = GetFieldType(m_table, column.Value().toString()).type;
    if (!FilterOperator::WordsFor(type).contains(op.Value().toString()))
        op.SetValue(u"="_s);
}

// Captions and visibility belong to whole columns, so they follow the action of the current row
// and are set again when another row becomes current.
void FieldRulesPane::SetRuleParameterColumns() {
    const QString code = m_editor->Column(u"Action"_s).Value().toString();
    const auto action = std::ranges::find(ExportFieldActions(), code, &ExportFieldAction::code);
    GridColumn& first = m_editor->Column(u"Param1"_s);
    first.SetCellButton(code == ColourAction ? std::optional(QIcon()) : std::nullopt);
    // An empty or unknown action leaves both columns as the last known one set them. The button
    // has been settled by then.
    if (action == ExportFieldActions().end())
        return;
    ShowParameter(first, action->param1);
    ShowParameter(m_editor->Column(u"Param2"_s), action->param2);
}

void FieldRulesPane::ChooseColour() {
    // A negative number means that no colour was chosen. Black is 0 and counts as a choice.
    if (const int colour = ShowDialogColor({}); colour >= 0)
        m_editor->SetCell(u"Param1"_s, QString::number(colour));
    // `PaintColour` reads the grid's recordset, so the new number is committed before the grid is
    // drawn again.
    if (Commit())
        m_editor->Grid().Refresh();
}

void FieldRulesPane::PaintColour(int row, GridStyle& style) const {
    const auto cell = [&](const QString& field) {
        // Rows of the grid count from 0 and those of the recordset from 1, so row 0 reads record
        // 1.
        const Recordset& rules = *m_editor->Grid().DataSource();
        return rules.ValueAt(row + 1, m_editor->Column(field).ColIndex()).toString();
    };
    // The same colour for text and background hides the number and leaves a plain patch of colour.
    if (cell(u"Action"_s) == ColourAction && !cell(u"Param1"_s).isEmpty())
        style.backColor = style.foreColor = ToColor(cell(u"Param1"_s).toLongLong());
}
