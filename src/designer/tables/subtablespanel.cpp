/*
 * Edits the links between a main table and its sub-tables, for everyone or for one user.
 * SetSubTables turns definitions into rows of text and SubTables turns the rows back. In between,
 * changes to a cell go to FollowTable, FollowRelation or FollowMainField, which clear what no
 * longer fits, propose new link fields and have the link reviewed. All of these work on the
 * current row of the grid, so a check of the whole list has to move the cursor from row to row.
 * Choosing a user only emits a signal; the panel changes when SetSubTables is called.
 */
#include "designer/tables/subtablespanel.h"

#include "db/records/foreignkeys.h"
#include "db/rows/choicelists.h"
#include "db/schema/design/subtablereview.h"
#include "db/schema/linkfields.h"
#include "db/tables/fields.h"
#include "db/users/signin.h"
#include "grid/cells/listgrid.h"
#include "grid/cells/valuelists.h"
#include "grid/columns/layoutstore.h"
#include "grid/menus/columnitems.h"
#include "sql/filters/filteroperator.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/grid/griddropdown.h"
#include "util/messages.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

const QString tableField = u"SubTable"_s;
const QString relationField = u"RelationType"_s;
const QString boundField = u"BoundField"_s;
const QString operatorField = u"Op"_s;
const QString mainField = u"MainTableField"_s;
const QString conditionField = u"AddCondition"_s;

const QString key = u"ID"_s;

// The order of the columns is part of the format: SetSubTables fills a row with the split text of
// a definition and SubTables joins it again, so a moved column would put values into the wrong
// fields. The operators have no fixed items, because they depend on the type of the bound field.
QList<ListColumn> SubTableColumns() {
    return {
        {.field = tableField,
         .caption = u"Таблица"_s,
         .width = 1725,
         .tip = u"Внутреннее имя таблицы"_s},
        {.field = relationField,
         .caption = u"Тип связи"_s,
         .width = 2100,
         .items = {SubTableDefinition::oneToMany.toString(),
                   SubTableDefinition::manyToMany.toString()},
         .onlyListed = true,
         .tip = u"Один-ко-многим - таблица связывается по связанному полю в самой таблице (по полю "
                u"внешнего ключа). Многие-ко-многим - создается промежуточная таблица, где "
                u"хранятся связи (ключевые поля) обеих таблиц (более сложный, но мощный тип)"_s},
        {.field = boundField,
         .caption = u"Связанное поле"_s,
         .width = 1650,
         .tip = u"Поле внешнего ключа, находящееся в подчиненной таблице и хранящее коды записей "
                u"главной таблицы (внешние ключи), например ClientID, BookID... Данные в "
                u"подчиненной таблице автоматически отфильтровываются по значениям этого поля"_s},
        {.field = operatorField,
         .caption = u"Условие"_s,
         .width = 930,
         .onlyListed = true,
         .tip = u"Как правило '='"_s},
        {.field = mainField,
         .caption = u"Поле главной таблицы"_s,
         .width = 2430,
         .tip = u"Ключевое поле главной таблицы, как правило, это ID"_s},
        {.field = conditionField,
         .caption = u"Доп. условия"_s,
         .width = 2100,
         .visible = false,
         .tip = u"Какие-то дополнительные условия связи, например \"AND [ReturnDate] IS NULL\" или "
                u"\"AND [SomeField] > 0\""_s},
        {.field = u"ReadOnly"_s,
         .caption = u"Только чтение"_s,
         .width = 1650,
         .kind = ListColumn::Check,
         .tip = u"Если нужно таблицу только просматривать без возможности изменять данные, "
                u"поставьте эту галочку"_s},
    };
}

void OfferFields(GridColumn& column, GridDropDown& dropDown, const QString& table) {
    BindDropDownToRecordset(
        column, dropDown,
        GetFieldCaptionsRecordset(table,
                                  {.text = true, .numeric = true, .boolean = true, .date = true}));
}

void Warn(const QString& text, const QString& title = {}) {
    Messages::Installed().ShowMessage(text, Messages::Icon::Critical, title);
}

/// Returns the column in which a fault is mended.
QString ColumnOf(DesignFinding::Input input) {
    // What concerns neither the table nor its opposite key falls to the bound field.
    return input == DesignFinding::Input::OtherTable      ? tableField
           : input == DesignFinding::Input::OtherTableKey ? mainField
                                                          : boundField;
}

}  // namespace

SubTablesPanel::SubTablesPanel(const EditedTable& table)
    : ListPanel(u"SubTables"_s,
                {u"Подчиненные таблицы"_s, u"Список таблиц:"_s,
                 u"Подчиненные таблицы показываются снизу от главной таблицы. Данные в них "
                 u"автоматически отфильтровываются (по связанному полю) и показываются только "
                 u"подчиненные записи для текущей записи главной таблицы"_s},
                SubTableColumns()),
      m_table(table),
      cboUser(Named<ComboBox>("cboUser")),
      chkPersonateSubtables(Named<QCheckBox>("chkPersonateSubtables", u"Персонализировать"_s)),
      m_tables(new GridDropDown(this)),
      m_boundFields(new GridDropDown(this)),
      m_mainFields(new GridDropDown(this)) {
    AddButton(ListEditor::Button::Add);
    AddButton(ListEditor::Button::Delete);
    AddMoveButtons();
    QWidget* userRow = MakeUserRow();
    AddTopRow(userRow);
    // Only after the row has been placed in the panel: showing a widget that has no parent would
    // open it as a separate window.
    userRow->setVisible(CDb::Instance().Multiuser());
    OfferColumnMenu(List().Grid());

    connect(&List(), &ListEditor::CurrentChanged, this, &SubTablesPanel::FollowCursor);
    connect(&List(), &ListEditor::CellOpening, this, &SubTablesPanel::FillListOf);
    connect(&List(), &ListEditor::CellChanged, this, [this](const GridColumn& column) {
        if (column.DataField() == tableField)
            FollowTable();
        else if (column.DataField() == relationField)
            FollowRelation();
        else if (column.DataField() == mainField)
            FollowMainField();
    });
}

QWidget* SubTablesPanel::MakeUserRow() {
    auto* label = Named<QLabel>("lblUser", u"Пользователь:"_s);
    label->setBuddy(cboUser);
    auto* copy = Named<QPushButton>("cmdCopyToUser", u"Копировать..."_s);
    copy->setToolTip(
        u"Копировать настройки подчиненных таблиц данного пользователя другим пользователям"_s);
    chkPersonateSubtables->setToolTip(
        u"Для каждого пользователя персональные настройки подчиненных таблиц"_s);
    auto* row = Named<QWidget>("picUser");
    auto* layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->addWidget(chkPersonateSubtables);
    layout->addSpacing(12);
    for (QWidget* control : std::initializer_list<QWidget*>{label, cboUser, copy}) {
        // The comparison serves as the stretch factor: 1 for the user box, which takes the spare
        // width, and 0 for the label and the button.
        layout->addWidget(control, control == cboUser);
        // Matches the unchecked box at the start, since `toggled` reports only changes.
        control->setEnabled(false);
        connect(chkPersonateSubtables, &QCheckBox::toggled, control, &QWidget::setEnabled);
    }
    connect(copy, &QPushButton::clicked, this, &SubTablesPanel::CopyWanted);
    // Uses `clicked`, so that setChecked in SetSubTables does not ask for a user again. Ticking
    // the box asks for the list of the user held in m_userId, and clearing it asks for that of the
    // signed-in user.
    connect(chkPersonateSubtables, &QCheckBox::clicked, this, [this](bool isPersonal) {
        Q_EMIT UserChosen(isPersonal ? m_userId : CDb::Instance().UserID());
    });
    connect(cboUser, &ComboBox::Clicked, this, [this] {
        // Picking the user who is already shown does not ask for the list again, which could
        // replace edits in progress.
        if (const int chosen = cboUser->currentData().toInt(); chosen != m_userId)
            Q_EMIT UserChosen(chosen);
    });
    return row;
}

// The list as a value.

void SubTablesPanel::SetSubTables(const UserSubTables& subTables) {
    // The accounts are read once, at the first call. Adding an item to an empty combo box selects
    // it, and the blocker keeps that from passing for a choice by the user.
    if (CDb::Instance().Multiuser() && cboUser->count() == 0) {
        const QSignalBlocker notChosen(cboUser);
        for (const Account& account : GetAccounts())
            cboUser->addItem(account.name, account.id);
    }
    // Has to precede ShowUser, which selects the entry by this number.
    m_userId = subTables.userId;
    ShowUser();
    chkPersonateSubtables->setChecked(subTables.isPersonal);

    for (const QString& field : {tableField, boundField, mainField})
        FillListOf(Column(field));
    // The bookmark belongs to the old rows and could otherwise point to an unrelated new one.
    m_rowToMend.clear();
    TextRows rows;
    for (const SubTableDefinition& definition : subTables.definitions) {
        // Each definition is converted alone, so its text is one row whose cells are separated by
        // "|".
        rows += SubTableDefinition::ToText({definition}).split(u'|');
        // The column for extra conditions is hidden at first and appears once some definition uses
        // it, so that a condition in force can be seen.
        if (!definition.addCondition.isEmpty())
            Column(conditionField).SetVisible(true);
    }
    List().SetRows(rows);
}

UserSubTables SubTablesPanel::SubTables() const {
    const bool isPersonal = chkPersonateSubtables->isChecked();
    // Without the tick the list goes under the signed-in user: with user 7 in m_userId and user 3
    // signed in, the result carries 3. FromText gets the rows joined by a carriage return.
    return {.isPersonal = isPersonal,
            .userId = isPersonal ? m_userId : CDb::Instance().UserID(),
            .definitions = SubTableDefinition::FromText(TextRowsToText(List().Rows(), u"\r"_s))};
}

// A user who is not in the box gives the index -1, which leaves it with no selection. The blocker
// keeps this from counting as a choice.
void SubTablesPanel::ShowUser() {
    const QSignalBlocker notChosen(cboUser);
    cboUser->setCurrentIndex(cboUser->findData(m_userId));
}

void SubTablesPanel::LoadLayout() {
    LoadGridColWidths(List().Grid(), {.registry = true});
}

void SubTablesPanel::SaveLayout() {
    SaveGridColWidths(List().Grid(), {.registry = true});
}

// The current row.

QString SubTablesPanel::CurrentTable() const {
    return CDb::Instance().GetTableByCaption(Cell(tableField));
}

bool SubTablesPanel::IsManyToMany() const {
    return Cell(relationField) == SubTableDefinition::manyToMany;
}

/// The user may have added a table or a foreign key while the dialog was open.
void SubTablesPanel::FillListOf(GridColumn& column) {
    // The bound field is offered from the sub-table of the current row and the operators from the
    // type of that field, so both lists go out of date when the cursor moves or a cell changes.
    // They are therefore filled as the cell opens. The main field comes from the main table,
    // whichever row is current.
    const QString& table = m_table.Name();
    if (column.DataField() == tableField)
        BindDropDownToRecordset(
            column, *m_tables,
            GetTableCaptionsRecordset({u"tblSettings"_s, table, GetBaseTable(table)}, true));
    else if (column.DataField() == boundField)
        OfferFields(column, *m_boundFields, CurrentTable());
    else if (column.DataField() == mainField)
        OfferFields(column, *m_mainFields, table);
    else if (column.DataField() == operatorField)
        FillColumnValueItems(
            column, FilterOperator::WordsFor(GetFieldType(CurrentTable(), Cell(boundField)).type));
}

void SubTablesPanel::FollowCursor() {
    // Without the isValid test, an unset mark could match a row that has no bookmark.
    const bool isToMend = m_rowToMend.isValid() && m_rowToMend == List().Grid().Bookmark();
    // A many-to-many link normally needs no attention, so its columns are hidden, except in the
    // row where a fault was found and has to be mended.
    ShowLinkColumns(!IsManyToMany() || isToMend);
    // Stepping into an empty link cell brings the proposals, but not while the user is typing, and
    // not in a read-only list, for which IsEditing is false.
    for (const QString& field : {relationField, boundField, operatorField, mainField}) {
        if (IsEditing(field) && !List().Grid().EditActive() && Cell(field).isEmpty())
            FillEmptyCells();
    }
}

// Visibility belongs to the column and not to the row, so the columns come and go for the whole
// grid as the cursor passes between the two kinds of relation.
void SubTablesPanel::ShowLinkColumns(bool show) {
    for (const QString& field : {boundField, operatorField, mainField})
        Column(field).SetVisible(show);
}

/// A row without its link would get no tab, so it is proposed as soon as the table is known.
void SubTablesPanel::FillEmptyCells() {
    const QString table = CurrentTable();
    if (table.isEmpty())
        return;
    // Fills gaps only: a value that the user has entered stays, and an empty proposal is not
    // written. Callers that want a fresh proposal clear the cell first.
    const auto propose = [this](const QString& field, const QString& value) {
        if (Cell(field).isEmpty() && !value.isEmpty())
            Column(field).SetValue(value);
    };
    const auto keyOf = [](const QString& each) {
        return FieldExistsInTable(each, key) ? key : QString();
    };
    // The relation goes first, because IsManyToMany reads it from the cell on the next line. With
    // all cells empty the row becomes one-to-many and gets a guessed foreign key; had it been
    // many-to-many, the bound field would be the sub-table's own "ID".
    propose(relationField, SubTableDefinition::oneToMany.toString());
    propose(boundField, IsManyToMany() ? keyOf(table) : GuessForeignKey(table));
    propose(operatorField, u"="_s);
    propose(mainField, keyOf(m_table.Name()));
}

/// Joins and the other sub-tables tell best what the foreign key to the main table is called:
/// nothing in the name "tblMain" points to "PatientID".
QString SubTablesPanel::GuessForeignKey(const QString& table) const {
    if (const QString known = FindForeignKey(table, m_table.Name()); !known.isEmpty())
        return known;
    // If another sub-table is bound by "PatientID" to the main "ID" and this table also has a
    // "PatientID", that name is taken. Many-to-many rows and a bound "ID" do not count, since they
    // name the other table's own key and say nothing about a foreign key.
    for (const SubTableDefinition& other : SubTables().definitions) {
        if (!other.isManyToMany && other.mainTableField == key && other.boundField != key &&
            FieldExistsInTable(table, other.boundField))
            return other.boundField;
    }
    const QString guess = GuessSubTableLinkField(m_table.Name(), table).value_or(QString());
    // A patient's visits must not be found by the number of their doctor.
    const bool namesOthers = std::ranges::any_of(
        GetTablesList({.views = false}),
        [&](const QString& other) { return FindForeignKey(table, other) == guess; });
    // If the guess is "DoctorID" and that is the known foreign key to a table of doctors, nothing
    // is proposed and the cell stays empty for the user to fill.
    return namesOthers ? QString() : guess;
}

void SubTablesPanel::FollowTable() {
    // After a change of table the old bound field may not exist in the new one. It is cleared when
    // the review objects to anything but the main field, since FillEmptyCells would not replace it
    // otherwise.
    const std::optional<DesignFinding> fault = ReviewSubTable(m_table.Name(), CurrentLink());
    if (fault && ColumnOf(fault->input) != mainField)
        Column(boundField).SetValue(QString());
    FillEmptyCells();
    // Follows the proposals, because the relation they may have set decides which columns are
    // visible.
    FollowCursor();
    // Looks at the first field only and accepts any ending in "ID" in either case, such as
    // "PatientID". A table without fields gives an empty name and so the warning as well. The row
    // is kept in any case.
    if (!GetTableFieldNames(m_table.Name()).value(0).endsWith(key, Qt::CaseInsensitive))
        Warn(u"Таблица \"%1\" должна иметь ключевое поле ID, чтобы связывание было возможно."_s.arg(
            m_table.Name()));
}

// Switching a row bound by "PatientID" to many-to-many clears that field, and FillEmptyCells then
// proposes "ID" if the table has it. Switching back clears "ID" and a foreign key is guessed. A
// bound field that already suits the new relation stays.
void SubTablesPanel::FollowRelation() {
    if (Cell(tableField).isEmpty()) {
        List().Grid().SetCol(Column(tableField).ColIndex());
        return;
    }
    // One relation binds the sub-table's own key and the other a foreign key, so neither can use
    // the field of the other.
    if (IsManyToMany() != (Cell(boundField) == key))
        Column(boundField).SetValue(QString());
    // Set even if another operator was chosen, unlike the proposals, which respect a filled cell.
    Column(operatorField).SetValue(u"="_s);
    FillEmptyCells();
    FollowCursor();
    // No field could be proposed, so the review is run at once to show the user where one is
    // needed.
    if (Cell(boundField).isEmpty())
        CheckCurrentLink();
}

void SubTablesPanel::FollowMainField() {
    // A main field means nothing without a sub-table, so it is taken back and the cursor goes to
    // the table column.
    if (Cell(tableField).isEmpty()) {
        Column(mainField).SetValue(QString());
        List().Grid().SetCol(Column(tableField).ColIndex());
    } else {
        CheckCurrentLink();
    }
}

// Checks.

SubTableDefinition SubTablesPanel::CurrentLink() const {
    // Leaves out the operator, the extra condition and the read-only mark. CheckLinks evens out
    // the same three before it compares, so a field added here has to be considered there too.
    return {.table = Cell(tableField),
            .isManyToMany = IsManyToMany(),
            .boundField = Cell(boundField),
            .mainTableField = Cell(mainField)};
}

bool SubTablesPanel::CheckCurrentLink() {
    const std::optional<DesignFinding> fault = ReviewSubTable(m_table.Name(), CurrentLink());
    if (!fault)
        return true;
    // Keeps the link columns of this row visible in FollowCursor, even for many-to-many. The mark
    // lasts until another faulty row replaces it or SetSubTables clears it.
    m_rowToMend = List().Grid().Bookmark();
    // Comes before the cursor is moved, as the column to go to may still be hidden.
    ShowLinkColumns(true);
    // A user who is in the main field stays there, even if the fault is put down to another
    // column.
    if (!IsEditing(mainField))
        List().Grid().SetCol(Column(ColumnOf(fault->input)).ColIndex());
    PresentFindings({*fault});
    return false;
}

// Reviews only links that are new or changed, so an old link does not keep the user from storing
// something else. A stored link bound by "PatientID" passes even if its operator or read-only mark
// is now different; bound by another field, it is reviewed.
bool SubTablesPanel::CheckLinks(const std::vector<SubTableDefinition>& stored) {
    const auto isStored = [&](const SubTableDefinition& link) {
        return std::ranges::any_of(stored, [&](SubTableDefinition each) {
            each.op = link.op;
            each.addCondition.clear();
            each.readOnly = false;
            return each == link;
        });
    };
    GridControl& grid = List().Grid();
    // Positions count from 1, and an empty list passes. The cursor really moves, because
    // CurrentLink and CheckCurrentLink read the current row; it stops at the first faulty one,
    // where the user can go on editing.
    for (qint64 position = 1; position <= grid.DataSource()->RecordCount(); ++position) {
        if (!grid.SetBookmark(grid.DataSource()->BookmarkAt(position)))
            return false;
        const SubTableDefinition link = CurrentLink();
        // The order matters: CheckCurrentLink presents what it finds, so it runs only for a row
        // that names a table and is not stored in this form.
        if (link.table.isEmpty() || isStored(link) || CheckCurrentLink())
            continue;
        List().setFocus();
        return false;
    }
    return true;
}
