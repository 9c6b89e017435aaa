/*
 * Edits visibility rules as rows of a list, one rule to a row, and folds the list away behind a
 * link. Show turns rules into rows of text and Rules turns the rows back, both relying on the
 * column order in RuleColumns. ConditionCells serves the three cells of the condition, while the
 * fourth, the fields to show, is filled from a tick list opened by its cell button. The
 * constructor wires these together and leaves the panel folded.
 */
#include "settings/columns/visibilityrulespanel.h"

#include "db/tables/fields.h"
#include "grid/dialogs/listeditor.h"
#include "grid/editing/checkedlist.h"
#include "settings/conditioncells.h"
#include "ui/controls/find.h"
#include "ui/grid/gridcontrol.h"
#include "util/text/listedtexts.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

const QString visibilityField = u"Visibility"_s;

// Show and Rules address the cells by position: 0 is the field, 1 the operator, 2 the value and 3
// the shown fields. A change of order here has to be made there too.
QList<ListColumn> RuleColumns() {
    return {ConditionCells::FieldColumn(),
            ConditionCells::OpColumn(),
            ConditionCells::ValueColumn(),
            {.field = visibilityField, .caption = u"Видимость"_s, .width = 3000}};
}

}  // namespace

VisibilityRulesPanel::VisibilityRulesPanel(const QString& table)
    : m_table(table),
      picConditionalVisibility(Named<QWidget>("picConditionalVisibility")),
      lblConditionalVisibility(Named<QLabel>("lblConditionalVisibility")),
      m_list(
          new ListEditor("grdConditionalVisibility", u"Условия видимости поля"_s, RuleColumns())),
      m_tickList(std::make_unique<CheckedList>()) {
    auto* rules = new QVBoxLayout(picConditionalVisibility);
    rules->setContentsMargins({});
    rules->addLayout(MakeHead());
    rules->addWidget(m_list);
    m_list->setFixedHeight(7 * fontMetrics().lineSpacing());
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(picConditionalVisibility);
    rows->addWidget(lblConditionalVisibility, 0, Qt::AlignLeft);

    lblConditionalVisibility->setTextInteractionFlags(Qt::LinksAccessibleByMouse |
                                                      Qt::LinksAccessibleByKeyboard);
    lblConditionalVisibility->setToolTip(
        u"<p>Правила условной видимости полей. Например, если какое-то поле равно какому-то "
        u"значению (CompanyType = 'Поставщик'), то применять указанную видимость полей</p>"_s);
    // isHidden tells the widget's own state, whereas isVisible would also be false whenever a
    // parent is not on screen.
    connect(lblConditionalVisibility, &QLabel::linkActivated, this,
            [this] { SetUnfolded(picConditionalVisibility->isHidden()); });
    // Also gives the link its first text, without which there would be nothing to click.
    SetUnfolded(false);

    // Not kept in a member, because it makes itself a child of the list and is deleted with it.
    new ConditionCells(*m_list, [table] { return table; });
    m_list->Column(visibilityField).SetCellButton(QIcon());
    connect(m_list, &ListEditor::CellButtonClicked, this, &VisibilityRulesPanel::ChooseShownFields);
    // The grid is updated only if the column accepts the text.
    m_tickList->confirmed = [](GridColumn& column, const QString& fields) {
        if (column.SetText(fields))
            column.Grid().Update();
    };
}

// Defined where CheckedList is a complete type, which the unique_ptr needs to delete it; the
// header only declares that class.
VisibilityRulesPanel::~VisibilityRulesPanel() = default;

QLayout* VisibilityRulesPanel::MakeHead() {
    auto* label = Named<QLabel>("grdConditionalVisibilityTip", u"Условная видимость полей:"_s);
    label->setToolTip(
        u"<p>Правила условной видимости полей, например, если какое-то поле равно "
        u"какому-то значению, то применять указанную видимость</p>"_s);
    // The buttons are made by the list itself, and the panel just names and places them.
    QPushButton* add = m_list->MakeButton(ListEditor::Button::Add);
    add->setObjectName("cmdConditionalVisibilityAdd");
    add->setText(u"Добавить правило"_s);
    QPushButton* remove = m_list->MakeButton(ListEditor::Button::Delete);
    remove->setObjectName("cmdConditionalVisibilityDelete");
    auto* head = new QHBoxLayout;
    head->addWidget(label, 1);
    head->addWidget(add);
    head->addWidget(remove);
    return head;
}

// The sole place that changes the folding, so the arrows in the link always match the list's
// state.
void VisibilityRulesPanel::SetUnfolded(bool unfolded) {
    picConditionalVisibility->setVisible(unfolded);
    // The label shows rich text, in which raw arrows could be read as the start of a tag, so they
    // are escaped.
    lblConditionalVisibility->setText(u"<a href=\"#\">Условная видимость %1</a>"_s.arg(
        (unfolded ? u"<<"_s : u">>"_s).toHtmlEscaped()));
}

void VisibilityRulesPanel::ChooseShownFields(GridColumn& column) {
    // Fields can be chosen once the rule has a field and an operator. The value is not required,
    // so a rule may compare with an empty one.
    const bool hasCondition =
        !m_list->Column(u"Field"_s).Text().isEmpty() && !m_list->Column(u"Op"_s).Text().isEmpty();
    if (!hasCondition || column.Locked())
        return;
    QVariantList fields;
    for (const FieldShape& field : FieldsOf(m_table)) {
        if (!IsReplicationField(field.name))
            fields += field.name;
    }
    // The tick list works with field names, and the function supplies the caption to show for
    // each.
    m_tickList->Open(column, fields, [this](const QString& field) {
        return NamedItem(CaptionOf(m_table, field), field);
    });
}

void VisibilityRulesPanel::Show(const VisibilityRules& rules) {
    TextRows rows;
    // The shown fields travel as one text, for example A, B, which Rules splits again through
    // ShownFieldsFromText.
    for (const VisibilityRule& rule : rules)
        rows += {rule.field, rule.op, rule.value, rule.shown.join(u", "_s)};
    m_list->SetRows(rows);
    // Without rules the folding is left alone, so a list the user has opened does not close when
    // another user's settings are shown.
    if (!rules.empty())
        SetUnfolded(true);
}

VisibilityRules VisibilityRulesPanel::Rules() const {
    VisibilityRules rules;
    for (const TextRow& row : m_list->Rows())
        rules.push_back({row[0], row[1], row[2], ShownFieldsFromText(row[3])});
    return rules;
}
