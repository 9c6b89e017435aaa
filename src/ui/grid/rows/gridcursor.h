#pragma once

#include <QItemSelectionModel>
#include <QScopeGuard>
#include <QVariant>

class GridColumn;
struct GridParts;

/// The current cell. Its row is the current row of the recordset. So only the column is stored
/// here, and whether the cursor is on the empty line, which the recordset doesn't have.
class GridCursor : public QItemSelectionModel {
    Q_OBJECT

public:
    explicit GridCursor(GridParts& parts);

    /// Returns -1 when there is none.
    int Line() const;
    /// Returns null when there is none.
    GridColumn* Column() const { return m_column; }
    bool OnEmptyLine() const { return m_onEmptyLine; }

    /// Closes the open cell and saves the row before leaving it. Returns false when that was
    /// refused; the cursor has then not moved, unless an event handler moved it.
    bool MoveTo(int line, GridColumn& column);
    /// Called when a new row was discarded before it was saved.
    void BackToEmptyLine();

    /// Called when the recordset has moved to another row.
    void Follow();
    /// Called when the recordset has other rows, or when another recordset was set (`bound`).
    void StartAnew(bool bound);
    /// Called when columns were added or removed, or can no longer have the focus.
    void ColumnsChanged();
    /// Called when the data of the current row have changed, so that `Tell` calls the host again.
    void DataChanged() { m_changed = true; }
    /// Calls `RowColChange` if row, column or data have changed since the last call.
    void Tell();

    // While held, `Tell` does nothing.
    void Hold() { ++m_holds; }
    void Release() { --m_holds; }
    [[nodiscard]] auto HoldHere() {
        Hold();
        return qScopeGuard([this] { Release(); });
    }

    /// The view calls this for each move by mouse, keyboard or a screen reader.
    void setCurrentIndex(const QModelIndex& index,
                         QItemSelectionModel::SelectionFlags command) override;

private:
    struct Spot {
        QVariant bookmark;
        bool isNew = false;
        int column = -1;
        bool operator==(const Spot&) const = default;
    };

    Spot Here() const;
    void CheckColumn();
    /// Returns false when the row with the bookmark is gone.
    bool GoTo(int line, const QVariant& bookmark, bool toNewRow);
    void Show();

    GridParts& m_parts;
    GridColumn* m_column = nullptr;
    bool m_onEmptyLine = false;
    int m_holds = 0;
    bool m_changed = false;  ///< The data have changed since the last call.
    Spot m_told;
};
