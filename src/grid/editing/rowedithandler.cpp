#include "grid/editing/rowedithandler.h"

#include "db/currenterror.h"
#include "db/queries/levelvalues.h"
#include "db/records/newrecord.h"
#include "db/records/uniquevalue.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "grid/boxes/fieldlink.h"
#include "grid/cells/dataerrors.h"
#include "grid/cells/editmask.h"
#include "grid/editing/formuladefaults.h"
#include "grid/editing/otherrecord.h"
#include "ui/forms/requiredfields.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/icons.h"
#include "ui/looks/tags.h"
#include "ui/typing/typingaids.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QKeyEvent>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace {

int TypeOf(const GridColumn& column) {
    return GetFieldTypeInRecordset(column.Grid().DataSource().get(), column.DataField());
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
            return;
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
        Messages::Installed().ShowNotice(DbError::ChangeDenied().Text(), 2);
    return may;
}

void RowEditHandler::BeforeColEdit(GridColumn& column, QChar, bool& cancel) {
    cancel = !MayEdit(column);
    m_lookups.Forget();
}

void RowEditHandler::SetUpLookups(GridControl& grid, const TableSettings& settings) {
    m_settings = &settings;
    m_lookups.SetUp(grid, settings, ViewOf(grid));
    for (GridColumn* column : grid.ColumnsInOrder()) {
        if (const LinkKind kind = LinkKindOf(*column); kind != LinkKind::None)
            column->SetCellButton(LinkIcon(kind));
    }
}

void RowEditHandler::ListWanted(GridColumn& column, const QString& text, bool beginning) {
    m_lookups.Read(column, text, beginning);
}

void RowEditHandler::Change(GridColumn& column) {
    m_lookups.Typed();
    const int type = TypeOf(column);
    if (IsNumericFieldType(type))
        NumberTypingAid(column, {.allowNegative = true, .adoType = type});
    else if (IsDateFieldType(type))
        DateTypingAid(column);
}

void RowEditHandler::BeforeColUpdate(GridColumn& column, const QVariant&, bool& cancel) {
    cancel = !CheckGridEditMask(column) || !m_lookups.Accept(column);
    if (cancel || LinkKindOf(column) != LinkKind::Web)
        return;
    if (const QString address = FullWebAddress(column.Text()); address != column.Text())
        column.SetText(address);
}

void RowEditHandler::AfterColUpdate(GridColumn& column) {
    ShowOtherRecord(column);
    if (!m_settings)
        return;
    // This is only a warning. When the database is locked, the save will say so.
    Step([&] {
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
        Messages::Installed().ShowNotice(DbError::ChangeDenied().Text(), 2);
        return false;
    }
    return grid.SetEditActive(false) && grid.RefetchRow() && MayEdit(column);
}

void RowEditHandler::ButtonClick(GridColumn& column) {
    if (LinkKindOf(column) != LinkKind::None)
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

void RowEditHandler::RowColChange(GridControl&, const QVariant&, int) {
    if (const QPointer<GridColumn> column = std::exchange(m_brokenLink, nullptr))
        column->SetCellButton(LinkIcon(LinkKindOf(*column)));
}

void RowEditHandler::KeyDown(GridControl& grid, QKeyEvent& event) {
    if (event.key() == Qt::Key_F3 && !event.modifiers()) {
        if (GridColumn* link = FindLinkButtonColumn(grid))
            OpenLink(*link);
        return;
    }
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

void RowEditHandler::NewRow(GridControl& grid) {
    const RecordView& view = ViewOf(grid);
    // Each default is shown before the next, whose formula may name a joined column.
    FillDefaults(view.DbTable(), *grid.DataSource(), view, [&](const QString& field) {
        if (const GridColumn* column = grid.FindColumn(field))
            ShowOtherRecord(*column);
    });
}

void RowEditHandler::BeforeUpdate(GridControl& grid, bool& cancel) {
    const auto isComplete = [&] {
        if (!CheckRequiredControls(grid)) {
            GoToNameBehindKey(grid);
            return false;
        }
        return !m_settings || ApplyDefaultValues(grid, *m_settings, ViewOf(grid));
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
