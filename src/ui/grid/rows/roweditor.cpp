#include "ui/grid/rows/roweditor.h"

#include "ui/grid/gridparts.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

void RowEditor::Watch(Recordset& rows) {
    rows.SetGuard(this);
    m_isAssigned = rows.EditMode() != Recordset::NoEdit;
}

void RowEditor::StopWatching(Recordset& rows) {
    // The grid is being destroyed, so the user can't be asked any more.
    if (m_isOwn && IsChanged())
        Messages::Installed().ShowNotice(u"Изменения последней строки не сохранены."_s, 5);
    if (rows.Guard() == this)
        rows.SetGuard(nullptr);
    m_isOwn = false;
}

void RowEditor::Follow() {
    if (!IsPending())
        m_isOwn = m_isAssigned = false;
    else if (!m_isTouching)
        m_isAssigned = true;
}

/// Begins an edit of the row without changing a value, by writing the present value into a field.
/// Calculated fields can't be used for that.
void RowEditor::Touch(Recordset& rows) {
    const QScopedValueRollback touching(m_isTouching, true);
    for (int i = 0; i < rows.FieldCount(); ++i) {
        Field& field = rows.Fields(i);
        if (field.Type() != Ado::LongVarBinary && field.Writable())
            return field.SetValue(field.Value());
    }
}

bool RowEditor::IsPending() const {
    return m_parts.model.IsOpen() && m_parts.model.Rows()->EditMode() != Recordset::NoEdit;
}

bool RowEditor::IsNew() const {
    return IsPending() && m_parts.model.Rows()->EditMode() == Recordset::NewRow;
}

bool RowEditor::IsChanged() const {
    // If no value was assigned, the pictures need not be read to know that the row is unchanged.
    if (IsNew() || !IsPending() || !m_isAssigned)
        return IsNew();
    Recordset& rows = *m_parts.model.Rows();
    for (int i = 0; i < rows.FieldCount(); ++i) {
        if (rows.Fields(i).Value() != rows.Fields(i).OriginalValue())
            return true;
    }
    return false;
}

bool RowEditor::ReadAnew() {
    if (m_parts.cursor.Line() < 0 || m_parts.cursor.OnEmptyLine())
        return true;
    try {
        // The signal that this causes does not mean that a value was assigned.
        const QScopedValueRollback touching(m_isTouching, true);
        m_parts.model.Rows()->Resync();
        return true;
    } catch (const DbError& error) {
        return m_parts.Refuse(error);
    }
}

bool RowEditor::Begin() {
    const std::shared_ptr<Recordset> rows = m_parts.model.Rows();
    if (m_parts.cursor.Line() < 0)
        return false;
    const bool starts = !IsPending();
    const bool isNew = m_parts.cursor.OnEmptyLine();
    try {
        if (isNew)
            rows->AddNew();
        else if (starts)
            Touch(*rows);
    } catch (const DbError& error) {
        return m_parts.Refuse(error);
    }
    m_isOwn = true;
    if (starts)
        m_parts.cell.RowBegun();
    if (isNew && !m_parts.Tell([&](GridEvents& events) { events.NewRow(m_parts.grid); })) {
        // Otherwise the row would be saved without its default values.
        Discard();
        return false;
    }
    return m_parts.model.IsOpen() && m_parts.model.Rows() == rows;
}

bool RowEditor::SetValue(const GridColumn& column, const QVariant& value) {
    const int field = GridColumns::FieldOf(column);
    if (field < 0 || (!IsPending() && !ReadAnew()))
        return false;
    const QVariant now = m_parts.model.Value(m_parts.cursor.Line(), field);
    if (CellText(now) == CellText(value))
        return true;
    if (!Begin())
        return false;
    const std::optional<DbError> error = Put(column, value);
    if (error)
        m_parts.errorText = error->Text();
    return !error;
}

std::optional<DbError> RowEditor::Put(const GridColumn& column, const QVariant& value) {
    try {
        Field& field = m_parts.model.Rows()->Fields(GridColumns::FieldOf(column));
        if (column.IsJoined())
            field.Show(value);
        else
            field.SetValue(value);
        return {};
    } catch (const DbError& error) {
        return error;
    }
}

bool RowEditor::Leave() {
    const bool left = m_parts.cell.Close(true) && Write();
    m_parts.cursor.Tell();
    return left;
}

bool RowEditor::Write() {
    if (!IsPending())
        return true;
    if (m_isWriting)
        return m_parts.Refuse(DbError::Reentrance());
    const std::shared_ptr<Recordset> rows = m_parts.model.Rows();
    const bool wasNew = IsNew();
    const QScopedValueRollback writing(m_isWriting, true);
    try {
        if (!IsChanged()) {
            rows->CancelUpdate();
            return true;
        }
        bool cancel = false;
        const auto ask = [&](GridEvents& events) { events.BeforeUpdate(m_parts.grid, cancel); };
        if (!m_parts.Tell(ask) || cancel)
            return false;
        if (!IsPending())
            return true;
        // Moves are reported when the row is saved.
        const auto hold = m_parts.cursor.HoldHere();
        const QScopedValueRollback saving(m_isSaving, true);
        rows->Update();
    } catch (const DbError& error) {
        return m_parts.Refuse(error);
    } catch (const std::exception& error) {
        // Thrown by the host in `WriteRow`.
        return m_parts.Refuse({DbError::Kind::Other, QString::fromUtf8(error.what())});
    }
    if (wasNew)
        m_parts.cursor.DataChanged();
    m_parts.Tell([&](GridEvents& events) { events.AfterUpdate(m_parts.grid); });
    return true;
}

bool RowEditor::MayLeaveRow() {
    if (m_isSaving)
        return true;
    if (m_isWriting)
        throw DbError::Reentrance();
    // If other code has begun to edit the row, that code has to save it.
    return m_isOwn ? Leave() : m_parts.cell.Close();
}

void RowEditor::WritingRow() {
    if (m_isSaving)
        m_parts.events->BeforeWriteRow(m_parts.grid);
}

void RowEditor::RowWritten() {
    if (!m_isSaving)
        return;
    bool cancel = false;
    // An exception in the handler undoes the write.
    m_parts.events->WriteRow(m_parts.grid, cancel);
    if (cancel)
        throw DbError(DbError::Kind::Other, u"Запись не сохранена."_s);
}

void RowEditor::Discard() {
    m_parts.cell.Cancel();
    if (!IsPending())
        return;
    const bool wasNew = IsNew();
    {
        const auto hold = m_parts.cursor.HoldHere();
        m_parts.model.Rows()->CancelUpdate();
        if (wasNew && m_parts.cursor.Line() < 0)
            m_parts.cursor.BackToEmptyLine();
    }
    m_parts.cursor.Tell();
}

bool RowEditor::DeleteCurrent() {
    if (m_parts.cursor.OnEmptyLine() || IsNew()) {
        Discard();
        return true;
    }
    return m_parts.cursor.Line() >= 0 && Delete({m_parts.grid.Bookmark()});
}

void RowEditor::DeleteMarked() {
    bool cancel = false;
    const auto ask = [&](GridEvents& events) { events.BeforeDelete(m_parts.grid, cancel); };
    if (!m_parts.Tell(ask) || cancel)
        return;
    // The marked rows no longer exist, so the next deletion would fail.
    Delete(m_parts.marks.Bookmarks());
    m_parts.marks.Set({});
}

bool RowEditor::Delete(const QList<QVariant>& bookmarks) {
    if (m_isWriting)
        return m_parts.Refuse(DbError::Reentrance());
    Discard();
    const std::shared_ptr<Recordset> rows = m_parts.model.Rows();
    if (!m_parts.model.IsOpen())
        return false;
    try {
        const auto hold = m_parts.cursor.HoldHere();
        for (const QVariant& bookmark : bookmarks) {
            rows->SetBookmark(bookmark);
            rows->Delete();
        }
        rows->MoveNext();
        if (rows->Eof())
            rows->MoveLast();
    } catch (const DbError& error) {
        m_parts.cursor.Tell();
        return m_parts.Refuse(error);
    }
    m_parts.Tell([&](GridEvents& events) { events.AfterDelete(m_parts.grid); });
    m_parts.cursor.Tell();
    return true;
}
