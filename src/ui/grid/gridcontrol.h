#pragma once

#include "data/recordset.h"
#include "ui/grid/gridcolumn.h"
#include "ui/grid/gridevents.h"
#include "ui/grid/print/gridprint.h"

#include <QFrame>
#include <QPointer>

#include <memory>

struct GridSettings;

/// A table on screen: it shows one recordset and shares its current row, whoever moves it. A
/// million rows attach at once, because only what is drawn is read.
///
/// Sizes are twips (15 a logical pixel). Columns are made once from the fields of the first
/// recordset and kept until `ClearFields`.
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

    /// Nothing: nobody is told. `AfterInit` comes once, when events first run.
    void SetEvents(GridEvents* events);
    GridEvents& Events() const;

    // Rows.

    const GridTable& Table() const { return m_table; }
    void SetTable(const GridTable& table) { m_table = table; }
    /// Nothing: closed, with its columns.
    std::shared_ptr<Recordset> DataSource() const;
    /// A pending row is written first. When that is refused nothing happens: `false`.
    bool SetDataSource(std::shared_ptr<Recordset> rows);
    void ReBind();
    /// The empty state: two columns without a field.
    void ClearFields();
    bool HasDataColumns() const;

    QVariant Bookmark() const;
    /// False when there is no such row, or the present one could not be left.
    bool SetBookmark(const QVariant& bookmark);
    /// Screen line of the current row from 0, -1 when it isn't shown.
    int Row() const;
    bool SetRow(int line);
    /// The empty line counts.
    int VisibleRows() const;
    /// Relative: (0, -2) shows two more rows above.
    void Scroll(int columns, int rows);
    /// Rows marked with the record selectors, in the order of marking.
    const QList<QVariant>& SelBookmarks() const;
    void SetSelBookmarks(const QList<QVariant>& bookmarks);

    // Columns.

    int ColumnCount() const;
    GridColumn& Columns(int index) const;
    /// By data field in exact case, then by caption; nothing when there is none.
    GridColumn* FindColumn(const QString& key) const;
    QList<GridColumn*> ColumnsInOrder() const;
    GridColumn& AddColumn(const QString& dataField, const QString& caption = {});
    void RemoveColumn(int index);
    /// Index of the current column, -1 when there is none.
    int Col() const;
    bool SetCol(int index);
    int LeftCol() const;
    void SetLeftCol(int index);

    // Editing.

    AddState GetAddState() const;
    /// A cell is open, a row is changed, or the cursor stands on the empty line or a new row.
    bool HasPendingEdit() const;
    bool EditActive() const;
    /// Opens the current cell as a key of the user does, or closes it with its text.
    bool SetEditActive(bool open);
    QString EditText() const;
    void SetEditText(const QString& text);
    int SelStart() const;
    int SelLength() const;
    void SetSelection(int start, int length);
    bool RowIsChanged() const;
    /// Drops the pending changes of the row, or the new row.
    void DiscardRow();
    /// Writes the row. False: the reason was shown, the row stays current and in edit.
    bool Update();
    /// Deletes the current row by the program. False: the reason was shown.
    bool DeleteRow();
    /// Reads the current row anew.
    /// Reads the current row anew. Returns false, after showing why, when that fails.
    bool RefetchRow();
    /// Makes the row pending without changing a value.
    bool StartRow();
    bool GoToNewLine();
    /// What the last refused write said.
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
    /// Shown never lower than a line of text.
    int RowHeight() const;
    void SetRowHeight(double twips);
    int HeadLines() const;
    void SetHeadLines(int lines);
    bool ColumnHeaders() const;
    void SetColumnHeaders(bool shown);
    bool RecordSelectors() const;
    void SetRecordSelectors(bool shown);
    /// As high as the longest text of the columns.
    bool ColumnFooters() const;
    void SetColumnFooters(bool shown);
    /// The last visible column reaches the edge.
    bool ExtendRightColumn() const;
    void SetExtendRightColumn(bool extend);
    // Invalid colours follow the palette.
    QColor BackColor() const;
    void SetBackColor(const QColor& color);
    /// Below the last row.
    QColor EmptyColor() const;
    void SetEmptyColor(const QColor& color);
    void SetFooterBackColor(const QColor& color);
    /// One call for cells, headings and footers.
    void SetFont(const QFont& font);
    CellTips GetCellTips() const;
    void SetCellTips(CellTips tips);
    /// Milliseconds.
    int TipDelay() const;
    void SetTipDelay(int milliseconds);
    /// Draws all rows anew; a column has its own.
    void Refresh();

    /// An area above takes dragged headings; grouped columns are drawn first and merged.
    bool Grouping() const;
    void SetGrouping(bool on);
    QList<GridColumn*> GroupColumns() const;
    void SetGroupColumns(const QList<GridColumn*>& columns);
    /// All columns as they are shown: one list, or the grouped ones and the others.
    QList<QList<GridColumn*>> Splits() const;

    // Places, in twips of the grid.

    Place PointAt(QPoint point) const;
    int RowAt(int y) const;
    int ColAt(int x) const;
    int ColumnLeft(const GridColumn& column) const;
    /// The column's cell in the current row, in pixels of the screen: for windows that open there.
    QRect CellOnScreen(const GridColumn& column) const;

    /// Asks for the printer. False when the user cancelled or nothing came out.
    bool Print(const GridPrint& print);
    /// Comes back when the window with the pages is closed.
    void Preview(const GridPrint& print);

    /// Comes back as `PostEvent` after the present event; never to a closed grid.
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

/// Holds back `RowColChange` during a reload; one comes at its end when row, column or data
/// changed.
class HoldEvents {
public:
    explicit HoldEvents(GridControl& grid);
    ~HoldEvents();
    Q_DISABLE_COPY_MOVE(HoldEvents)

private:
    QPointer<GridControl> m_grid;
};

/// Writes what is typed in the grids of a window: OK, Apply and Save call it first, because Enter
/// and Alt keys press a button without moving the focus. False: something was refused.
bool CommitGrids(QWidget& window);
