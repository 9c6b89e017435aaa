/*
 * Shows one kind of permission rule as rows of an editable list and turns the rows back into
 * rules. The kind given to the constructor decides the texts, the columns and the shape of a row.
 * RuleColumns, Show and the two row converters have to agree on the order of the cells, because
 * rows are read by position. The "Table" cell of the current row also feeds ConditionCells, which
 * offers the fields of that table.
 */
#include "settings/permissions/permissionspanel.h"

#include "db/rows/choicelists.h"
#include "db/users/userrules.h"
#include "grid/cells/listgrid.h"
#include "grid/columns/layoutstore.h"
#include "grid/dialogs/listeditor.h"
#include "settings/conditioncells.h"
#include "ui/grid/griddropdown.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

using Kind = PermissionsPanel::Kind;

// The column definition, the list of tables and the callback for ConditionCells all find the
// column by this name.
const QString tableField = u"Table"_s;

struct PanelTexts {
    /// The part that the names of the panel's controls share.
    QString name;
    QString title;
    QString description;
    QString tip;
};

PanelTexts TextsOf(Kind kind) {
    if (kind == Kind::Fields)
        return {u"FieldsPermissions"_s, u"Ограничения по полям (вертикальная фильтрация)"_s,
                u"Правила, ограничивающие просмотр или изменение пользователем полей"_s,
                u"Например, можно задать правило: \"tblUsers  Password  Недоступно\", и это "
                u"приведет к тому, что данный пользователь вообще не увидит поле Password"_s};
    return {u"RecordsPermissions"_s, u"Ограничения по записям (горизонтальная фильтрация)"_s,
            u"Правила, ограничивающие просмотр или изменение пользователем записей"_s,
            u"Например, можно задать правило: \"tblMain  UserName  <>  Иванов  Только просмотр\", "
            u"и это приведет к тому, что пользователь не сможет изменять записи других "
            u"пользователей (но сможет их просматривать)"_s};
}

// The order here sets the cell indexes. A field rule has table 0, field 1 and permission 2; for a
// record rule the operator and value come in between, which moves the permission to 4.
QList<ListColumn> RuleColumns(Kind kind) {
    QList<ListColumn> columns = {{.field = tableField, .caption = u"Таблица"_s, .width = 2250},
                                 ConditionCells::FieldColumn()};
    if (kind == Kind::Records)
        columns += {ConditionCells::OpColumn(), ConditionCells::ValueColumn()};
    columns +=
        {.field = u"Permission"_s,
         .caption = u"Ограничение"_s,
         .width = 2400,
         .items = {u"NO|Недоступно"_s, u"RO|Только просмотр"_s, u"RW|Просмотр и изменение"_s},
         .onlyListed = true};
    return columns;
}

// The row needs at least three cells, as RuleColumns gives it for Kind::Fields.
FieldPermissionRule ToFieldRule(const TextRow& row) {
    return {row[0], row[1], PermissionFromText(row[2])};
}

// The row needs five cells, so it must come from a list of Kind::Records.
RecordPermissionRule ToRecordRule(const TextRow& row) {
    return {row[0], row[1], row[2], row[3], PermissionFromText(row[4])};
}

}  // namespace

// MakeHead uses both m_kind and m_list, so it can run only after the initializers. The callback
// reads the table cell at each call and so follows the current row.
PermissionsPanel::PermissionsPanel(Kind kind)
    : QGroupBox(TextsOf(kind).title),
      m_kind(kind),
      m_list(new ListEditor(qPrintable(u"grd"_s + TextsOf(kind).name), TextsOf(kind).title,
                            RuleColumns(kind))) {
    setObjectName(u"pic"_s + TextsOf(kind).name);
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(MakeHead());
    rows->addWidget(m_list, 1);
    OfferTables();
    new ConditionCells(*m_list,
                       [this] { return Values::ToText(m_list->Column(tableField).Value()); });
}

// The tip is escaped because the record example contains "<>", which rich text would take for
// markup.
QLayout* PermissionsPanel::MakeHead() {
    using Button = ListEditor::Button;
    const PanelTexts texts = TextsOf(m_kind);
    auto* label = new QLabel(texts.description);
    label->setWordWrap(true);
    label->setObjectName(u"lbl"_s + texts.name);
    // Rich text is wrapped; a plain tip of this length would cross the screen.
    label->setToolTip(u"<p>%1</p>"_s.arg(texts.tip.toHtmlEscaped()));
    auto* head = new QHBoxLayout;
    head->addWidget(label, 1);
    for (const Button each : {Button::Add, Button::Delete, Button::MoveUp, Button::MoveDown}) {
        QPushButton* button = m_list->MakeButton(each);
        // The panel's name goes in after a three-letter prefix: "cmdAdd" would become
        // "cmdFieldsPermissionsAdd". This keeps the buttons of the two panels apart by name.
        button->setObjectName(button->objectName().insert(3, texts.name));
        if (each == Button::Add)
            button->setText(u"Добавить правило"_s);
        head->addWidget(button);
    }
    return head;
}

void PermissionsPanel::OfferTables() {
    BindDropDownToRecordset(m_list->Column(tableField), *new GridDropDown(m_list),
                            GetTableCaptionsRecordset({u"tblSettings"_s}, false));
}

// Rules of the other kind in `rules` are ignored. The cells are written in the order in which
// ToFieldRule and ToRecordRule read them.
void PermissionsPanel::Show(const PermissionRules& rules) {
    TextRows rows;
    if (m_kind == Kind::Fields) {
        for (const auto& [table, field, permission] : rules.fields)
            rows += {table, field, PermissionToText(permission)};
    } else {
        for (const auto& [table, field, op, value, permission] : rules.records)
            rows += {table, field, op, value, PermissionToText(permission)};
    }
    m_list->SetRows(rows);
}

// Existing rules are kept, which lets both panels fill the same object in turn.
void PermissionsPanel::AddTo(PermissionRules& rules) const {
    for (const TextRow& row : m_list->Rows()) {
        if (m_kind == Kind::Fields)
            rules.fields.push_back(ToFieldRule(row));
        else
            rules.records.push_back(ToRecordRule(row));
    }
}

// Stops at the first rule with a problem; an empty list passes.
bool PermissionsPanel::Check() {
    const TextRows rows = m_list->Rows();
    for (int row = 0; row < rows.size(); ++row) {
        const QString problem = m_kind == Kind::Fields ? FindRuleProblem(ToFieldRule(rows[row]))
                                                       : FindRuleProblem(ToRecordRule(rows[row]));
        if (problem.isEmpty())
            continue;
        // Handing the same rows back with an index moves the cursor to the faulty rule before the
        // message appears. The message counts from one, so index 0 is reported as rule 1, and the
        // panel's title tells which list is meant.
        m_list->ReplaceRows(rows, row);
        m_list->setFocus();
        Messages::Installed().ShowMessage(
            u"%1, правило %2:\n%3"_s.arg(title(), QString::number(row + 1), problem),
            Messages::Icon::Warning);
        return false;
    }
    return true;
}

void PermissionsPanel::LoadLayout() {
    LoadGridColWidths(m_list->Grid(), {.registry = true});
}

// The options must match those in LoadLayout, or the saved widths would not be found again.
void PermissionsPanel::SaveLayout() {
    SaveGridColWidths(m_list->Grid(), {.registry = true});
}
