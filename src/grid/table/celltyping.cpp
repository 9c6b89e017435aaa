#include "db/currenterror.h"
#include "db/records/uniquevalue.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/users/rights.h"
#include "grid/boxes/fieldlink.h"
#include "grid/cells/otherrecord.h"
#include "grid/table/tablegrid.h"
#include "ui/looks/icons.h"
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
        Messages::Installed().ShowNotice(ChangeRefusal().Text(), 2);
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
    // Such a grid opens no cell, and so never asks `MayEdit`.
    if (!m_grid->AllowUpdate() && !event.text().isEmpty() &&
        event.text().front().isLetterOrNumber() && !MayChange(DbTable()))
        return Messages::Installed().ShowNotice(ChangeRefusal().Text(), 2);
    // A joined column shows another table's field, so Delete clears the foreign key.
    if (event.key() != Qt::Key_Delete || event.modifiers() || m_grid->EditActive() ||
        !m_grid->SelBookmarks().isEmpty() || m_grid->Col() < 0 || !m_grid->AllowUpdate())
        return;
    const GridColumn& column = m_grid->Columns(m_grid->Col());
    GridColumn* key = column.IsJoined() && !column.Locked() ? KeyColumnOf(column) : nullptr;
    if (!key || m_grid->GetAddState() == GridControl::OnEmptyLine || !m_grid->RefetchRow() ||
        !MayEdit(column))
        return;
    event.accept();
    if (!key->SetValue(Values::Null()))
        return;
    ShowOtherRecord(*key);
    SaveAtOnce();
}
