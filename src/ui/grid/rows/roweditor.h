#pragma once

#include "data/dberror.h"
#include "data/recordset.h"

#include <QVariant>

#include <optional>

class GridColumn;
struct GridParts;

/// The row that is not saved yet, which is the recordset's own pending row. If the edit was begun
/// in the grid, only this class saves it, whatever the reason for leaving the row is.
class RowEditor : private RecordsetGuard {
public:
    explicit RowEditor(GridParts& parts) : m_parts(parts) {}

    void Watch(Recordset& rows);
    void StopWatching(Recordset& rows);
    /// Called when a value was set in the recordset, when it saved or discarded a row, and when it
    /// moved.
    void Follow();

    /// Returns whether a row is being edited or is new, whether the grid or other code began that.
    bool IsPending() const;
    bool IsNew() const;
    /// Returns whether the row differs from the stored one. This is always true for a new row.
    bool IsChanged() const;

    /// Reads the current row again, since another user may have changed it. If it was deleted or
    /// can't be read, shows the reason and returns false.
    bool ReadAnew();
    /// Must be called before the first change. On the empty line it adds a new row. If the row
    /// can't be edited, shows the reason and returns false.
    bool Begin();
    /// Sets a value by code. Returns false when it was refused.
    bool SetValue(const GridColumn& column, const QVariant& value);
    /// Sets the value, or returns the error and leaves the old one when the field refuses it.
    std::optional<DbError> Put(const GridColumn& column, const QVariant& value);

    /// Saves the row. If that fails, shows the reason and returns false.
    bool Write();
    /// Closes the open cell, then saves the row.
    bool Leave();
    void Discard();

    /// Deletes the current row or discards a new one. The next row becomes current, or the last one
    /// if there is none.
    bool DeleteCurrent();
    /// Deletes the marked rows, as the Delete key does.
    void DeleteMarked();

private:
    bool Delete(const QList<QVariant>& bookmarks);
    void Touch(Recordset& rows);
    bool MayLeaveRow() override;
    void WritingRow() override;
    void RowWritten() override;

    GridParts& m_parts;
    bool m_isOwn = false;  ///< The edit was begun in this grid.
    bool m_isTouching = false;
    bool m_isAssigned = false;  ///< A value was assigned, even if it is the same.
    bool m_isWriting = false;
    bool m_isSaving = false;
};
