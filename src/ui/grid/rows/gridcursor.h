#pragma once

#include <QItemSelectionModel>
#include <QScopeGuard>
#include <QVariant>

class GridColumn;
struct GridParts;

/// The current cell. Its row is the recordset's current row, so only the column is kept here, and
/// whether the cursor stands on the empty line, which the recordset does not know.
class GridCursor : public QItemSelectionModel {
    Q_OBJECT

public:
    explicit GridCursor(GridParts& parts);

    /// -1 when there is none.
    int Line() const;
    /// Nothing when there is none.
    GridColumn* Column() const { return m_column; }
    bool OnEmptyLine() const { return m_onEmptyLine; }

    /// Closes the open cell and writes the row that is left. False when that was refused: nothing
    /// has moved then, but for what handlers did.
    bool MoveTo(int line, GridColumn& column);
    /// The new row was dropped before it was saved.
    void BackToEmptyLine();

    /// The recordset has moved.
    void Follow();
    /// The recordset has other rows, or another one was bound.
    void StartAnew(bool bound);
    /// Columns came, went, or can't be focused any more.
    void ColumnsChanged();
    /// What was told of the present row no longer holds.
    void DataChanged() { m_changed = true; }
    /// `RowColChange`, when row, column or data differ from what was told last.
    void Tell();

    // They hold `Tell` back.
    void Hold() { ++m_holds; }
    void Release() { --m_holds; }
    [[nodiscard]] auto HoldHere() {
        Hold();
        return qScopeGuard([this] { Release(); });
    }

    /// Moves of the view arrive here, whatever made them: mouse, keys, screen readers.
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
    void GoTo(int line, const QVariant& bookmark);
    void Show();

    GridParts& m_parts;
    GridColumn* m_column = nullptr;
    bool m_onEmptyLine = false;
    int m_holds = 0;
    bool m_changed = false;  ///< Other data since the last telling.
    Spot m_told;
};
