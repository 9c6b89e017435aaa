#include "db/currenterror.h"
#include "db/records/duplicatevalue.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "grid/cells/dataerrors.h"
#include "grid/cells/otherrecord.h"
#include "grid/table/tablegrid.h"
#include "ui/forms/requiredfields.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

// A row that was typed is written here. `RowSave` does the writing.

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

/// Returns why a unique index refused the row: whose record holds the value already. Returns an
/// empty text when the index is not one of this table.
QString ExplainDuplicate(const RecordView& view) {
    Recordset& rows = *view.Rows();
    QStringList changed;
    for (int i = 0; i < rows.FieldCount(); ++i) {
        if (rows.Fields(i).IsChanged())
            changed += rows.Fields(i).Name();
    }
    const QString key = KeyFieldOf(view.DbTable());
    const QVariant own =
        rows.FieldIndex(key) < 0 ? Values::Null() : rows.Fields(key).OriginalValue();
    const std::optional<DuplicateValue> found = FindDuplicateValue(view, changed, own);
    return found ? found->message : QString();
}

}  // namespace

/// Saves an existing row without the required-field check. A new row waits until it is left.
void TableGrid::SaveAtOnce() {
    const std::shared_ptr<Recordset> rows = m_grid->DataSource();
    if (!rows || rows->EditMode() != Recordset::EditInProgress)
        return;
    const QScopedValueRollback saving(m_savingTick, true);
    m_grid->Update();
}

void TableGrid::NewRow(GridControl&) {
    m_lookups.StartRow();
    m_defaults.StartRow();
}

void TableGrid::BeforeUpdate(GridControl&, bool& cancel) {
    if (IsUntouchedNewRow(*m_grid->DataSource()))
        return m_grid->DiscardRow();
    m_defaults.CompleteRow();
    const auto isComplete = [&] {
        if (!CheckRequiredControls(*m_grid)) {
            GoToNameBehindKey(*m_grid);
            return false;
        }
        return m_defaults.ConfirmFormulas();
    };
    cancel = !m_savingTick && !isComplete();
    // The grid may have been closed behind a question.
    if (!cancel && m_grid->DataSource())
        m_save.emplace(Target(), *m_grid->DataSource());
}

SaveTarget TableGrid::Target() const {
    return {.table = DbTable(), .settings = &m_table.settings};
}

void TableGrid::BeforeWriteRow(GridControl&) {
    m_save->BeforeWrite();
}

void TableGrid::WriteRow(GridControl&, bool&) {
    m_followUp = m_save->AfterWrite();
}

void TableGrid::AfterUpdate(GridControl&) {
    m_save.reset();
    m_defaults.ForgetAnswers();
    const FollowUp followUp = std::exchange(m_followUp, {});
    if (followUp.listsChanged)
        m_table.settings = TableSettings(DbTable());
    RowWritten(FinishFollowUp(followUp));
}

void TableGrid::Error(GridControl&, const DbError& error, bool& shown) {
    const QString duplicate = error.kind() == DbError::Kind::Duplicate
                                  ? Quietly(QString(), [&] { return ExplainDuplicate(m_view); })
                                  : QString();
    shown = !duplicate.isEmpty();
    if (shown)
        Messages::Installed().ShowMessage(duplicate, Messages::Icon::Warning,
                                          u"Повторяющееся значение"_s);
    else
        HandleGridDataError(*m_grid, error, shown);
}

/// The grid never deletes rows itself; the Delete command does, after asking.
void TableGrid::BeforeDelete(GridControl&, bool& cancel) {
    cancel = true;
}
