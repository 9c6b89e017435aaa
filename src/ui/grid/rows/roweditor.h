#pragma once

#include "data/dberror.h"
#include "data/recordset.h"

#include <QVariant>

#include <optional>

class GridColumn;
struct GridParts;

/// The row that isn't saved yet. It is the recordset's own pending row; one that was begun in the
/// grid is written only here, whoever wants to leave it.
class RowEditor : private RecordsetGuard {
public:
    explicit RowEditor(GridParts& parts) : m_parts(parts) {}

    void Watch(Recordset& rows);
    void StopWatching(Recordset& rows);
    /// The recordset was given a value, wrote or dropped a row, or moved.
    void Follow();

    /// An edited or new row, whatever began it.
    bool IsPending() const;
    bool IsNew() const;
    /// Differs from what was read; a new row always does.
    bool IsChanged() const;

    /// Reads the current row anew, since another user may have changed it. Returns false, after
    /// showing why, when it is gone or can't be read.
    bool ReadAnew();
    /// Before the first change; on the empty line a new row starts. False when the row can't be
    /// edited, which was told.
    bool Begin();
    /// By code. False when it was refused.
    bool SetValue(const GridColumn& column, const QVariant& value);
    /// What the field says against the value, which is then not written.
    std::optional<DbError> Put(const GridColumn& column, const QVariant& value);

    /// Writes what is pending. False: refused, and the reason was shown.
    bool Write();
    /// Closes the open cell first.
    bool Leave();
    void Discard();

    /// The next row becomes current, after the last one the new last.
    bool DeleteCurrent();
    /// As the Delete key does.
    void DeleteMarked();

private:
    bool Delete(const QList<QVariant>& bookmarks);
    void Touch(Recordset& rows);
    bool MayLeaveRow() override;
    void WritingRow() override;
    void RowWritten() override;

    GridParts& m_parts;
    bool m_isOwn = false;  ///< Begun in this grid.
    bool m_isTouching = false;
    bool m_isAssigned = false;  ///< A value was set, perhaps the same.
    bool m_isWriting = false;
    bool m_isSaving = false;
};
