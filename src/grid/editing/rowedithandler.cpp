#include "grid/editing/rowedithandler.h"

#include "db/formulas/fielddefaults.h"
#include "db/passwords.h"
#include "db/queries/levelvalues.h"
#include "db/records/history.h"
#include "db/records/lookupadditions.h"
#include "db/records/uniquevalue.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "grid/cells/dataerrors.h"
#include "grid/cells/editmask.h"
#include "grid/editing/formuladefaults.h"
#include "grid/editing/otherrecord.h"
#include "ui/forms/requiredfields.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/tags.h"
#include "ui/typing/typingaids.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QKeyEvent>
#include <QRegularExpression>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace {

int TypeOf(const GridColumn& column) {
    return GetFieldTypeInRecordset(column.Grid().DataSource().get(), column.DataField());
}

/// From an empty key to where the user can fill it: he knows the names of other records, not their
/// keys.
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
    const QString table = ViewOf(grid).DbTable();
    // Of another table only its records can be chosen, from their list.
    const bool isChosen = !column.IsJoined() || column.DropDown();
    const bool may = grid.GetAddState() == GridControl::NotAdding
                         ? CanEditRecord(grid.DataSource().get(), table)
                         : MayAdd(table);
    if (!may || !isChosen)
        Messages::Installed().ShowNotice(u"Изменение запрещено"_s, 2);
    return may && isChosen;
}

void RowEditHandler::BeforeColEdit(GridColumn& column, QChar, bool& cancel) {
    cancel = !MayEdit(column);
    m_lookups.Forget();
}

void RowEditHandler::SetUpLookups(GridControl& grid, const TableSettings& settings) {
    m_settings = &settings;
    m_lookups.SetUp(grid, settings, ViewOf(grid));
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
    if (cancel)
        return;
    constexpr QStringView webLink = u"2";
    static const QRegularExpression scheme(u"^[A-Za-z][A-Za-z0-9+.-]*://"_s);
    const QString text = column.Text();
    if (GetTagValue(&column, u"LinkButton"_s) == webLink && !text.isEmpty() &&
        !text.contains(scheme))
        column.SetText(u"http://"_s + text);
}

void RowEditHandler::AfterColUpdate(GridColumn& column) {
    ShowOtherRecord(column);
    const std::shared_ptr<Recordset> rows = column.Grid().DataSource();
    const bool isNew = rows->EditMode() == Recordset::NewRow;
    if (m_settings)
        CheckUniqueValue(*m_settings, column.DataField(), Values::ToText(column.Value()),
                         isNew ? Values::Null() : rows->Fields(0).Value());
}

void RowEditHandler::AfterColEdit(GridColumn& column) {
    if (column.Items().GetPresentation() == ValueItems::CheckBox)
        SaveAtOnce(column.Grid());
}

/// A new row waits until the user leaves it.
void RowEditHandler::SaveAtOnce(GridControl& grid) {
    if (!grid.DataSource() || grid.DataSource()->EditMode() != Recordset::EditInProgress)
        return;
    const QScopedValueRollback saving(m_savingTick, true);
    grid.Update();
}

void RowEditHandler::ButtonClick(GridColumn& column) {
    GridControl& grid = column.Grid();
    const bool hasTicks = m_settings && LookupSourceOf(column, *m_settings).multiple;
    if (hasTicks && !column.Locked() && grid.AllowUpdate() && grid.SetEditActive(false) &&
        MayEdit(column))
        m_checkedList.Open(column, OfferedValues(*m_settings, column.DataField()));
}

/// What another table lends is emptied by its key, since there is no text to delete.
void RowEditHandler::KeyDown(GridControl& grid, QKeyEvent& event) {
    if (event.key() != Qt::Key_Delete || event.modifiers() || grid.EditActive() ||
        !grid.SelBookmarks().isEmpty() || grid.Col() < 0 || !grid.AllowUpdate())
        return;
    const GridColumn& column = grid.Columns(grid.Col());
    GridColumn* key = column.IsJoined() && !column.Locked() ? KeyColumnOf(column) : nullptr;
    if (!key || grid.GetAddState() == GridControl::OnEmptyLine || !MayEdit(column))
        return;
    event.accept();
    if (!key->SetValue(Values::Null()))
        return;
    ShowOtherRecord(*key);
    SaveAtOnce(grid);
}

void RowEditHandler::NewRow(GridControl& grid) {
    const RecordView& view = ViewOf(grid);
    for (GridColumn* column : grid.ColumnsInOrder()) {
        const QString field = column->DataField();
        if (!column->Text().isEmpty() || column->NotByHand() || IsCalcField(field))
            continue;
        if (const QString value = GetDefaultValue(view.DbTable(), field, &view);
            !value.isEmpty() && column->SetText(value))
            ShowOtherRecord(*column);
    }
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
    const std::shared_ptr<Recordset> rows = grid.DataSource();
    // The grid may have been closed behind a question.
    if (cancel || !rows)
        return;
    const QString table = ViewOf(grid).DbTable();
    for (int i = 0; i < rows->FieldCount(); ++i) {
        Field& field = rows->Fields(i);
        if (IsPasswordField(table, field.Name()) && field.Value() != field.OriginalValue())
            field.SetValue(ToStoredPassword(field.Value().toString()));
    }
    m_change = GetRecordChange(ViewOf(grid));
}

void RowEditHandler::WriteRow(GridControl& grid, bool&) {
    m_change.key = GetRecordKey(*grid.DataSource());
    WriteUpdateHistory(m_change);
    m_listsChanged = m_settings && AddIntoLookupList(m_change, *m_settings);
    m_triggers = RunTriggers(m_change);
}

void RowEditHandler::AfterUpdate(GridControl& grid) {
    if (std::exchange(m_listsChanged, false))
        ListsChanged();
    const TriggerRun triggers = std::exchange(m_triggers, {});
    RowWritten(grid, FinishTriggers(triggers));
}

void RowEditHandler::Error(GridControl& grid, const DbError& error, bool& shown) {
    HandleGridDataError(grid, error, shown);
}

/// Rows go through the command that asks first.
void RowEditHandler::BeforeDelete(GridControl&, bool& cancel) {
    cancel = true;
}
