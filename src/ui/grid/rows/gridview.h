#pragma once

#include "ui/grid/input/gridmouse.h"

#include <QTableView>

class GridColumn;
struct GridParts;

/// The rows of a grid. Qt's view scrolls them, places the headings and the box of the open cell,
/// and supports screen readers. The other parts of the grid paint the cells and decide about moves.
class GridView : public QTableView {
    Q_OBJECT

public:
    explicit GridView(GridParts& parts);

    int LineHeight() const;
    int TopLine() const;
    /// Returns the number of visible lines, including those that are partly visible.
    int ShownLines() const;
    /// Returns the number of lines that fit completely, but at least 1.
    int LinesOnPage() const;
    /// Returns the area of the column across all lines. Empty when the column is hidden.
    QRect ColumnRect(const GridColumn& column) const;
    QRect CellRect(int line, const GridColumn& column) const;

    /// Must be called when the height of headings or rows has changed.
    void Rearrange() { updateGeometries(); }
    void ShowCurrentCell();
    void RepaintCells();

    void OpenBox(const QModelIndex& index);
    void CloseBox(QWidget& box);
    /// Moves the focus to the control behind or before the grid.
    void LeaveByTab(bool forward);

protected:
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;
    void commitData(QWidget*) override {}

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    bool viewportEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyboardSearch(const QString&) override {}
    void focusInEvent(QFocusEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void RepaintLine(int line);

    GridParts& m_parts;
    GridMouse m_mouse;
    int m_shownLine = -1;
    bool m_opening = false;
    bool m_closing = false;
};
