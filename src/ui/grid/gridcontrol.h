#pragma once

#include "data/recordset.h"
#include "ui/grid/gridcolumn.h"
#include "ui/grid/gridevents.h"
#include "ui/grid/print/gridprint.h"

#include <QFrame>
#include <QPointer>

#include <memory>

struct GridSettings;

/// A table on screen. It shows one recordset and always has the same current row as it. Only
/// visible rows are read, so a million rows are shown at once.
///
/// Sizes are in twips (15 for each logical pixel). The columns are created from the fields of the
/// first recordset and stay until `ClearFields`.
class GridControl : public QFrame {
    Q_OBJECT

public:
    enum MarqueeStyle : int {
        CellMarquee = 2,
        RowMarquee = 3,
        RaisedCellMarquee = 4,
        FloatingEditor = 6,
    };
    enum AddState : int { NotAdding = 0, OnEmptyLine = 1, NewRowPending = 2 };
    enum class Place { Outside = -1, Header = 6, Footer = 7, Data = 9 };
    enum CellTips : int { AtCell = 1, Floating = 2 };

    explicit GridControl(QWidget* parent = nullptr);
    ~GridControl() override;

    /// Sets the host, which handles the events; null for none. `AfterInit` is called once, when the
    /// first event occurs.
    void SetEvents(GridEvents* events);
    GridEvents& Events() const;

    // Rows.

    const GridTable& Table() const { return m_table; }
    void SetTable(const GridTable& table) { m_table = table; }
    /// Returns null while the grid has no recordset. It then keeps its columns.
    std::shared_ptr<Recordset> DataSource() const;
    /// Saves an edited row first. Returns false, and changes nothing, when that is refused.
    bool SetDataSource(std::shared_ptr<Recordset> rows);
    void ReBind();
    /// Removes the columns. The grid then shows two columns without a field.
    void ClearFields();
    bool HasDataColumns() const;

    QVariant Bookmark() const;
    /// Returns false when there is no such row or the current one could not be left.
    bool SetBookmark(const QVariant& bookmark);
    /// Returns the line of the current row on screen, from 0, or -1 when it is not visible.
    int Row() const;
    bool SetRow(int line);
    /// The empty line is included.
    int VisibleRows() const;
    /// Scrolls by this many columns and rows: (0, -2) shows two more rows above.
    void Scroll(int columns, int rows);
    /// The rows that the user has marked with the record selectors, in that order.
    const QList<QVariant>& SelBookmarks() const;
    void SetSelBookmarks(const QList<QVariant>& bookmarks);

    // Columns.

    int ColumnCount() const;
    GridColumn& Columns(int index) const;
    /// Finds a column by the exact name of its field, then by its caption. Returns null when there
    /// is none.
    GridColumn* FindColumn(const QString& key) const;
    QList<GridColumn*> ColumnsInOrder() const;
    GridColumn& AddColumn(const QString& dataField, const QString& caption = {});
    void RemoveColumn(int index);
    /// Returns the index of the current column, or -1 when there is none.
    int Col() const;
    bool SetCol(int index);
    int LeftCol() const;
    void SetLeftCol(int index);

    // Editing.

    AddState GetAddState() const;
    /// Returns whether a cell is open, a row is edited, or the cursor is on the empty line or a new
    /// row.
    bool HasPendingEdit() const;
    bool EditActive() const;
    /// Opens the current cell as if the user pressed a key, or closes it and stores its text.
    bool SetEditActive(bool open);
    QString EditText() const;
    void SetEditText(const QString& text);
    int SelStart() const;
    int SelLength() const;
    void SetSelection(int start, int length);
    bool RowIsChanged() const;
    /// Discards the changes of the row, or the new row.
    void DiscardRow();
    /// Saves the row. If that fails, shows the reason and returns false; the row then stays current
    /// and in edit.
    bool Update();
    /// Deletes the current row. If that fails, shows the reason and returns false.
    bool DeleteRow();
    /// Reads the current row again. If that fails, shows the reason and returns false.
    bool RefetchRow();
    /// Begins an edit of the row without changing a value.
    bool StartRow();
    bool GoToNewLine();
    /// Returns the message of the last error that prevented a write.
    QString ErrorText() const;

    bool AllowAddNew() const;
    void SetAllowAddNew(bool allow);
    bool AllowUpdate() const;
    void SetAllowUpdate(bool allow);
    bool AllowDelete() const;
    void SetAllowDelete(bool allow);
    bool AllowColMove() const;
    void SetAllowColMove(bool allow);
    bool AllowRowSizing() const;
    void SetAllowRowSizing(bool allow);

    // Looks.

    MarqueeStyle GetMarqueeStyle() const;
    void SetMarqueeStyle(MarqueeStyle style);
    /// A row is always at least as high as a line of text.
    int RowHeight() const;
    void SetRowHeight(double twips);
    int HeadLines() const;
    void SetHeadLines(int lines);
    bool ColumnHeaders() const;
    void SetColumnHeaders(bool shown);
    bool RecordSelectors() const;
    void SetRecordSelectors(bool shown);
    /// The footer is as high as the longest text in it.
    bool ColumnFooters() const;
    void SetColumnFooters(bool shown);
    /// Whether the last visible column is widened up to the edge of the grid.
    bool ExtendRightColumn() const;
    void SetExtendRightColumn(bool extend);
    // Invalid colours stand for those of the palette.
    QColor BackColor() const;
    void SetBackColor(const QColor& color);
    /// The colour of the area below the last row.
    QColor EmptyColor() const;
    void SetEmptyColor(const QColor& color);
    void SetFooterBackColor(const QColor& color);
    /// Sets the font of cells, headings and footers.
    void SetFont(const QFont& font);
    CellTips GetCellTips() const;
    void SetCellTips(CellTips tips);
    /// In milliseconds.
    int TipDelay() const;
    void SetTipDelay(int milliseconds);
    /// Repaints all rows. To repaint a single column use `GridColumn::Refresh`.
    void Refresh();

    /// Shows an area above the grid into which the user can drag headings. Grouped columns come
    /// first, and their equal cells are merged.
    bool Grouping() const;
    void SetGrouping(bool on);
    QList<GridColumn*> GroupColumns() const;
    void SetGroupColumns(const QList<GridColumn*>& columns);
    /// Returns all columns in their order on screen, as one list, or as two when some are grouped:
    /// first these, then the others.
    QList<QList<GridColumn*>> Splits() const;

    // These use twips of the grid.

    Place PointAt(QPoint point) const;
    int RowAt(int y) const;
    int ColAt(int x) const;
    int ColumnLeft(const GridColumn& column) const;
    /// Returns the column's cell in the current row, in pixels of the screen, for windows that open
    /// beside it.
    QRect CellOnScreen(const GridColumn& column) const;

    /// Shows the printer dialog. Returns false when the user cancelled or the printer failed.
    bool Print(const GridPrint& print);
    /// Shows the pages in a window, and returns when it is closed.
    void Preview(const GridPrint& print);

    /// Calls `PostEvent` with this number after the present event. Does nothing if the grid is
    /// destroyed first.
    void PostMsg(int message);

    QSize sizeHint() const override;

protected:
    void changeEvent(QEvent* event) override;

private:
    friend class GridDropDown;
    friend class HoldEvents;
    template <class T>
    void Set(T GridSettings::*member, const T& value);

    GridTable m_table;
    std::unique_ptr<struct GridParts> d;
};

/// Suppresses `RowColChange` while the object exists, for instance during a reload. At the end the
/// event occurs once if row, column or data have changed.
class HoldEvents {
public:
    explicit HoldEvents(GridControl& grid);
    ~HoldEvents();
    Q_DISABLE_COPY_MOVE(HoldEvents)

private:
    QPointer<GridControl> m_grid;
};

/// Saves what the user has typed in the grids of a window. Buttons such as OK, Apply and Save must
/// call it first, since Enter and Alt keys press a button without moving the focus. Returns false
/// when a value was refused.
bool CommitGrids(QWidget& window);
