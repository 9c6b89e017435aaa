#include "db/currenterror.h"
#include "db/records/uniquevalue.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/users/rights.h"
#include "grid/boxes/fieldlink.h"
#include "grid/cells/otherrecord.h"
#include "grid/table/tablegrid.h"
#include "ui/looks/icons.h"
#include "ui/windows/keys.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QKeyEvent>

using namespace Qt::StringLiterals;

// Typing in the cells: which of them may be opened, and what they accept.

namespace {

/// Returns the first visible column of file links, or null.
GridColumn* FindLinkButtonColumn(const GridControl& grid) {
    for (GridColumn* column : grid.ColumnsInOrder()) {
        if (column->Visible() && LinkKindOf(*column) == LinkKind::File)
            return column;
    }
    return nullptr;
}

/// An administrator lacks a right only where nobody has it.
QString RefusalWithAdvice() {
    const QString refusal = ChangeRefusal().Text();
    return IsAdministrator() ? refusal : refusal + u". Обратитесь к администратору"_s;
}

/// Returns whether the key would begin to edit the current cell.
bool OpensCell(const QKeyEvent& key) {
    return key.key() == Qt::Key_F2 || WritesText(key);
}

}  // namespace

bool TableGrid::MayEdit(const GridColumn& column) {
    // A joined column is edited by choosing a record from its list, which changes the foreign key.
    const GridColumn* written = &column;
    if (column.IsJoined())
        written = column.DropDown() ? KeyColumnOf(column) : nullptr;
    const bool isNew = m_grid->GetAddState() != GridControl::NotAdding;
    const bool may = written && (isNew || IsSwitchedOn(u"Edit"_s)) &&
                     MayWriteField(Target(), *m_grid->DataSource(), written->DataField(), isNew);
    if (!may)
        Messages::Installed().ShowNotice(RefusalWithAdvice(), 5);
    return may;
}

void TableGrid::BeforeColEdit(GridColumn& column, QChar, bool& cancel) {
    cancel = !MayEdit(column);
    m_lookups.Forget();
}

void TableGrid::ListWanted(GridColumn& column, const QString& text, bool beginning) {
    m_lookups.Read(column, text, beginning);
}

void TableGrid::Change(GridColumn&) {
    m_lookups.Typed();
}

void TableGrid::BeforeColUpdate(GridColumn& column, const QVariant&, bool& cancel) {
    cancel = !m_lookups.Accept(column);
    if (cancel || LinkKindOf(column) != LinkKind::Web)
        return;
    if (const QString address = FullWebAddress(column.Text()); address != column.Text())
        column.SetText(address);
}

void TableGrid::AfterColUpdate(GridColumn& column) {
    ShowOtherRecord(column);
    // The save does not depend on these. When the database is locked, it will say so itself.
    Step([&] {
        m_defaults.FollowFields();
        const std::shared_ptr<Recordset> rows = m_grid->DataSource();
        const int key = rows->FieldIndex(KeyFieldOf(DbTable()));
        CheckUniqueValue(m_table.settings, column.DataField(), Values::ToText(column.Value()),
                         key < 0 ? Values::Null() : rows->Fields(key).OriginalValue());
    });
    FollowVisibilityRules();
}

void TableGrid::AfterColEdit(GridColumn& column) {
    if (column.Items().GetPresentation() == ValueItems::CheckBox)
        SaveAtOnce();
}

bool TableGrid::MayFill(GridColumn& column) {
    if (column.Locked() || column.IsJoined() || !m_grid->AllowUpdate()) {
        Messages::Installed().ShowNotice(ChangeRefusal().Text(), 2);
        return false;
    }
    return m_grid->SetEditActive(false) && m_grid->RefetchRow() && MayEdit(column);
}

void TableGrid::RowColChange(GridControl&, const QVariant& lastRow, int lastColumn) {
    if (const QPointer<GridColumn> column = std::exchange(m_brokenLink, nullptr))
        column->SetCellButton(LinkIcon(LinkKindOf(*column)));
    if (m_grid->Bookmark() != lastRow)
        m_defaults.ForgetAnswers();
    else if (m_grid->Col() >= 0 && m_grid->Col() != lastColumn && m_grid->RowIsChanged())
        Step([&] { m_defaults.EnterCell(m_grid->Columns(m_grid->Col())); });
}

void TableGrid::KeyDown(GridControl&, QKeyEvent& event) {
    if (event.key() == Qt::Key_F3 && !event.modifiers()) {
        if (GridColumn* link = FindLinkButtonColumn(*m_grid))
            OpenLink(*link);
        return;
    }
    if (m_grid->EditActive() || m_grid->Col() < 0)
        return;
    GridColumn& column = m_grid->Columns(m_grid->Col());
    const bool clears =
        event.key() == Qt::Key_Delete && !event.modifiers() && m_grid->SelBookmarks().isEmpty();
    if ((clears || OpensCell(event)) && ExplainClosedCell(column))
        event.accept();
    else if (clears && m_grid->AllowUpdate()) {
        event.accept();
        if (column.IsJoined())
            ClearLink(column);
        else
            ClearCell(column);
    }
}

/// Does what the user would do by opening the cell, deleting its text and closing it. Esc brings
/// the text back until the row is left.
void TableGrid::ClearCell(GridColumn& column) {
    const bool isTick = column.Items().GetPresentation() == ValueItems::CheckBox;
    if (isTick || column.Text().isEmpty() || m_grid->GetAddState() == GridControl::OnEmptyLine)
        return;
    if (column.Required())
        return Messages::Installed().ShowNotice(
            u"Поле '%1' обязательное. Введите в нём другое значение"_s.arg(column.Caption()), 5);
    if (!m_grid->SetEditActive(true))
        return;
    m_grid->SetEditText({});
    m_grid->SetEditActive(false);
}

/// A joined column shows another table's field, so Delete clears the foreign key. The row is saved
/// when the user leaves it; until then Esc brings the link back.
void TableGrid::ClearLink(GridColumn& joined) {
    GridColumn* key = KeyColumnOf(joined);
    if (!key || m_grid->GetAddState() == GridControl::OnEmptyLine || !m_grid->RefetchRow() ||
        !MayEdit(joined))
        return;
    if (key->Required() || joined.Required())
        return Messages::Installed().ShowNotice(
            u"Поле '%1' обязательное. Выберите в нём другую запись"_s.arg(joined.Caption()), 5);
    m_lookups.Unlink(joined);
}

bool TableGrid::ExplainClosedCell(const GridColumn& column) const {
    const QString reason = m_table.chooseMode ? QString() : WhyClosed(column);
    if (!reason.isEmpty())
        Messages::Installed().ShowNotice(reason, 5);
    return !reason.isEmpty();
}

QString TableGrid::WhyClosed(const GridColumn& column) const {
    const bool isNew = m_grid->GetAddState() != GridControl::NotAdding;
    const auto captionOf = [](const QString& table) {
        return CDb::Instance().GetTableCaption(table, true);
    };
    if (!m_grid->AllowUpdate() && !isNew) {
        if (!MayChange(DbTable()))
            return RefusalWithAdvice();
        if (OnlyShows())
            return u"Здесь записи только показаны. Изменить их можно в таблице '%1'"_s.arg(
                captionOf(DbTable()));
        if (m_editInForm)
            return u"Записи этой таблицы меняют в карточке. Её открывает Enter или двойной щелчок"_s;
        // Where there is no record, nothing can be changed elsewhere either.
        return Values::HasValue(m_grid->Bookmark())
                   ? u"Обновление в таблице невозможно - необновляемое представление"_s
                   : QString();
    }
    if (!column.Locked())
        return {};
    if (column.Access() != ColumnAccess::Full)
        return u"Поле '%1' вам можно только смотреть. Обратитесь к администратору"_s.arg(
            column.Caption());
    if (column.IsJoined() && column.Confidential())
        return u"Значения поля '%1' скрыты, поэтому выбрать другое нельзя"_s.arg(column.Caption());
    if (column.IsJoined())
        return u"Поле '%1' показано из таблицы '%2'. Измените его там"_s.arg(
            column.Caption(), captionOf(column.Join().table));
    if (m_grid->Table().isManyToMany)
        return u"Поле '%1' меняют в таблице '%2'"_s.arg(column.Caption(), captionOf(DbTable()));
    if (IsCalcField(column.DataField()))
        return u"Поле '%1' вычисляется. Измените поля, по которым оно считается"_s.arg(
            column.Caption());
    return u"Поле '%1' заполняется само"_s.arg(column.Caption());
}
