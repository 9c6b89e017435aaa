#include "grid/editing/rowedithandler.h"

#include "db/currenterror.h"
#include "db/queries/levelvalues.h"
#include "db/records/uniquevalue.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/users/rights.h"
#include "grid/boxes/fieldlink.h"
#include "grid/cells/dataerrors.h"
#include "grid/editing/otherrecord.h"
#include "ui/forms/requiredfields.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/icons.h"
#include "ui/looks/tags.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QKeyEvent>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace {

/// Returns whether the row is new and holds nothing but what the program has put in.
bool IsUntouchedNewRow(Recordset& rows) {
    if (rows.EditMode() != Recordset::NewRow)
        return false;
    for (int i = 0; i < rows.FieldCount(); ++i) {
        const Field& field = rows.Fields(i);
        if (field.IsAssigned() && !field.IsAutomatic() && !IsBlank(field))
            return false;
    }
    return true;
}

/// Moves from an empty foreign key to the joined column in which it is chosen: users know other
/// records by name, not by key.
void GoToNameBehindKey(GridControl& grid) {
    // The grid may have been closed behind the message.
    if (grid.Col() < 0)
        return;
    const GridColumn& key = grid.Columns(grid.Col());
    for (const GridColumn* column : grid.ColumnsInOrder()) {
        if (column->IsJoined() && column->Visible() && column->DropDown() &&
            KeyColumnOf(*column) == &key) {
            grid.SetCol(column->ColIndex());
            return;
        }
    }
}

/// Returns the first visible column of file links, or null.
GridColumn* FindLinkButtonColumn(const GridControl& grid) {
    for (GridColumn* column : grid.ColumnsInOrder()) {
        if (column->Visible() && LinkKindOf(*column) == LinkKind::File)
            return column;
    }
    return nullptr;
}

}  // namespace

RowEditHandler::RowEditHandler() {
    m_checkedList.confirmed = [this](GridColumn& column, const QString& text) {
        if (!column.SetText(text))
            return Messages::Installed().ShowMessage(column.Grid().ErrorText(),
                                                     Messages::Icon::Critical);
        AfterColUpdate(column);
        SaveAtOnce(column.Grid());
    };
}

bool RowEditHandler::MayEdit(const GridColumn& column) {
    const GridControl& grid = column.Grid();
    const SaveTarget target = SaveTargetOf(grid);
    // A joined column is edited by choosing a record from its list, which changes the foreign key.
    const GridColumn* written = &column;
    if (column.IsJoined())
        written = column.DropDown() ? KeyColumnOf(column) : nullptr;
    const bool isNew = grid.GetAddState() != GridControl::NotAdding;
    const bool may = written && (isNew || IsEditButtonOn()) &&
                     MayWriteField(target, *grid.DataSource(), written->DataField(), isNew);
    if (!may)
        Messages::Installed().ShowNotice(ChangeRefusal().Text(), 2);
    return may;
}

void RowEditHandler::BeforeColEdit(GridColumn& column, QChar, bool& cancel) {
    cancel = !MayEdit(column);
    m_lookups.Forget();
}

void RowEditHandler::SetUpLookups(GridControl& grid, const TableSettings& settings) {
    m_settings = &settings;
    m_defaults.SetUp(grid, settings, ViewOf(grid));
    m_lookups.SetUp(grid, settings, ViewOf(grid));
    for (GridColumn* column : grid.ColumnsInOrder()) {
        if (const LinkKind kind = LinkKindOf(*column); kind != LinkKind::None)
            column->SetCellButton(LinkIcon(kind));
    }
}

void RowEditHandler::ListWanted(GridColumn& column, const QString& text, bool beginning) {
    m_lookups.Read(column, text, beginning);
}

void RowEditHandler::Change(GridColumn&) {
    m_lookups.Typed();
}

void RowEditHandler::BeforeColUpdate(GridColumn& column, const QVariant&, bool& cancel) {
    cancel = !m_lookups.Accept(column);
    if (cancel || LinkKindOf(column) != LinkKind::Web)
        return;
    if (const QString address = FullWebAddress(column.Text()); address != column.Text())
        column.SetText(address);
}

void RowEditHandler::AfterColUpdate(GridColumn& column) {
    ShowOtherRecord(column);
    if (!m_settings)
        return;
    // The save does not depend on these. When the database is locked, it will say so itself.
    Step([&] {
        m_defaults.FollowFields();
        const std::shared_ptr<Recordset> rows = column.Grid().DataSource();
        const int key = rows->FieldIndex(KeyFieldOf(m_settings->Table()));
        CheckUniqueValue(*m_settings, column.DataField(), Values::ToText(column.Value()),
                         key < 0 ? Values::Null() : rows->Fields(key).OriginalValue());
    });
}

void RowEditHandler::AfterColEdit(GridColumn& column) {
    if (column.Items().GetPresentation() == ValueItems::CheckBox)
        SaveAtOnce(column.Grid());
}

/// Saves an existing row without the required-field check. A new row waits until it is left.
void RowEditHandler::SaveAtOnce(GridControl& grid) {
    if (!grid.DataSource() || grid.DataSource()->EditMode() != Recordset::EditInProgress)
        return;
    const QScopedValueRollback saving(m_savingTick, true);
    grid.Update();
}

bool RowEditHandler::MayFill(GridColumn& column) {
    GridControl& grid = column.Grid();
    if (column.Locked() || column.IsJoined() || !grid.AllowUpdate()) {
        Messages::Installed().ShowNotice(ChangeRefusal().Text(), 2);
        return false;
    }
    return grid.SetEditActive(false) && grid.RefetchRow() && MayEdit(column);
}

/// Says why the drop-down list of a column does not open.
static void ExplainClosedList(const GridColumn& column) {
    const GridControl& grid = column.Grid();
    Messages& messages = Messages::Installed();
    if (column.Locked())
        messages.ShowNotice(u"Данное поле заблокировано, редактирование невозможно"_s, 5);
    else if (grid.objectName() == u"grdMain" && GetTagValue(&grid, u"EditInForm"_s) != u"1" &&
             grid.DataSource() && !grid.DataSource()->Updatable())
        messages.ShowNotice(u"Обновление в таблице невозможно - необновляемое представление"_s, 5);
}

void RowEditHandler::ButtonClick(GridColumn& column) {
    if (!column.CellButton())
        ExplainClosedList(column);
    else if (LinkKindOf(column) != LinkKind::None)
        OpenLink(column);
    else if (m_settings && LookupSourceOf(column, *m_settings).multiple && MayFill(column))
        m_checkedList.Open(column, OfferedValues(*m_settings, column.DataField()));
}

void RowEditHandler::OpenLink(GridColumn& column) {
    // The table may be read again or closed while a dialog is open.
    const QPointer<GridColumn> cell(&column);
    const QVariant row = column.Grid().Bookmark();
    const auto write = [&](const QString& text) {
        if (cell && cell->Grid().Bookmark() == row && cell->SetText(text))
            AfterColUpdate(*cell);
    };
    const bool isInForm = GetTagValue(&column.Grid(), u"EditInForm"_s) == u"1";
    const bool opened = OpenFieldLink({.field = column.DataField(),
                                       .value = column.Text(),
                                       .kind = LinkKindOf(column),
                                       .mayWrite = [&] { return !isInForm && MayFill(column); },
                                       .write = write});
    if (!opened && cell) {
        m_brokenLink = cell;
        cell->SetCellButton(GetIcon(u"Unbound"_s));
    }
}

void RowEditHandler::RowColChange(GridControl& grid, const QVariant& lastRow, int lastColumn) {
    if (const QPointer<GridColumn> column = std::exchange(m_brokenLink, nullptr))
        column->SetCellButton(LinkIcon(LinkKindOf(*column)));
    if (grid.Bookmark() != lastRow)
        m_defaults.ForgetAnswers();
    else if (grid.Col() >= 0 && grid.Col() != lastColumn && grid.RowIsChanged())
        Step([&] { m_defaults.EnterCell(grid.Columns(grid.Col())); });
}

void RowEditHandler::KeyDown(GridControl& grid, QKeyEvent& event) {
    if (event.key() == Qt::Key_F3 && !event.modifiers()) {
        if (GridColumn* link = FindLinkButtonColumn(grid))
            OpenLink(*link);
        return;
    }
    // Such a grid opens no cell, and so never asks `MayEdit`.
    if (!grid.AllowUpdate() && !event.text().isEmpty() && event.text().front().isLetterOrNumber() &&
        !MayChange(grid.Table().name))
        return Messages::Installed().ShowNotice(ChangeRefusal().Text(), 2);
    // A joined column shows another table's field, so Delete clears the foreign key.
    if (event.key() != Qt::Key_Delete || event.modifiers() || grid.EditActive() ||
        !grid.SelBookmarks().isEmpty() || grid.Col() < 0 || !grid.AllowUpdate())
        return;
    const GridColumn& column = grid.Columns(grid.Col());
    GridColumn* key = column.IsJoined() && !column.Locked() ? KeyColumnOf(column) : nullptr;
    if (!key || grid.GetAddState() == GridControl::OnEmptyLine || !grid.RefetchRow() ||
        !MayEdit(column))
        return;
    event.accept();
    if (!key->SetValue(Values::Null()))
        return;
    ShowOtherRecord(*key);
    SaveAtOnce(grid);
}

void RowEditHandler::NewRow(GridControl&) {
    m_defaults.StartRow();
}

void RowEditHandler::BeforeUpdate(GridControl& grid, bool& cancel) {
    if (IsUntouchedNewRow(*grid.DataSource()))
        return grid.DiscardRow();
    m_defaults.CompleteRow();
    const auto isComplete = [&] {
        if (!CheckRequiredControls(grid)) {
            GoToNameBehindKey(grid);
            return false;
        }
        return m_defaults.ConfirmFormulas();
    };
    cancel = !m_savingTick && !isComplete();
    // The grid may have been closed behind a question.
    if (!cancel && grid.DataSource())
        m_save.emplace(SaveTargetOf(grid), *grid.DataSource());
}

SaveTarget RowEditHandler::SaveTargetOf(const GridControl& grid) const {
    return {.table = ViewOf(grid).DbTable(), .settings = m_settings};
}

void RowEditHandler::BeforeWriteRow(GridControl&) {
    m_save->BeforeWrite();
}

void RowEditHandler::WriteRow(GridControl&, bool&) {
    m_followUp = m_save->AfterWrite();
}

void RowEditHandler::AfterUpdate(GridControl& grid) {
    m_save.reset();
    m_defaults.ForgetAnswers();
    const FollowUp followUp = std::exchange(m_followUp, {});
    if (followUp.listsChanged)
        ListsChanged();
    RowWritten(grid, FinishFollowUp(followUp));
}

void RowEditHandler::Error(GridControl& grid, const DbError& error, bool& shown) {
    HandleGridDataError(grid, error, shown);
}

/// The grid never deletes rows itself; the Delete command does, after asking.
void RowEditHandler::BeforeDelete(GridControl&, bool& cancel) {
    cancel = true;
}
