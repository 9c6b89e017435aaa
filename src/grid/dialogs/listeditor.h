#pragma once

#include "ui/grid/gridevents.h"
#include "util/text/textrows.h"

#include <QWidget>

class QPushButton;

/// One column of a `ListEditor`.
struct ListColumn {
    enum Kind {
        /// Refuses "|", "~" and line breaks, which separate the fields and rows of stored lists.
        Text,
        /// Takes "|" and line breaks too. Only the last column can be of this kind.
        FreeText,
        /// A check box, whose texts are "1" and "0".
        Check,
    };

    QString field;
    QString caption;
    int width = 1500;  ///< In twips.
    Kind kind = Text;
    /// What the cells offer: "value", or "value|shown text".
    QStringList items = {};
    bool onlyListed = false;
    /// What a new row starts with.
    QString defaultValue = {};
    bool visible = true;
    /// Shown while the pointer rests on the heading.
    QString tip = {};
    /// A click that opens a cell selects its text, so that typing replaces it.
    bool selectsOnClick = false;
};

/// The editor of a list that a dialog stores as one text: rules, totals, menu items, constants. It
/// takes and returns rows of texts. The dialog places it and the buttons that it wants.
class ListEditor : public QWidget, private GridEvents {
    Q_OBJECT

public:
    enum class Button { Add, Delete, MoveUp, MoveDown };

    /// `gridName` is "grd" and a word, such as "grdTotals". Screen readers say the caption.
    ListEditor(const char* gridName, const QString& caption, const QList<ListColumn>& columns,
               QWidget* parent = nullptr);
    ~ListEditor() override;

    GridControl& Grid() const { return *m_grid; }
    GridColumn& Column(const QString& field) const;
    /// Returns a new button that works on this list and is enabled while it can act. It is named
    /// "cmdAdd", "cmdDelete", "cmdMoveUp" or "cmdMoveDown".
    QPushButton* MakeButton(Button button);

    /// Drops what is being typed. Rows with too few or too many fields are filled up or cut.
    void SetRows(const TextRows& rows);
    void SetText(const QString& text) { SetRows(TextRowsFromText(text, Shape())); }
    /// Takes in the open cell and the row being typed; OK and Apply call it before `Rows`. Returns
    /// false when the cell was refused, and the user has been shown why.
    [[nodiscard]] bool Commit();
    /// Leaves out rows in which nothing was entered.
    TextRows Rows() const;

    // Rows count from 0.

    /// Returns -1 when the list is empty or the cursor is on a new row.
    int CurrentRow() const;
    /// Returns the marked rows in ascending order, or the current row when none is marked.
    QList<int> ChosenRows() const;
    /// Like `SetRows`, but keeps the scroll position and the column, and goes to `currentRow`.
    void ReplaceRows(const TextRows& rows, int currentRow);
    /// Writes a text that was not typed, such as a chosen file's path, into the current row. A text
    /// that could not be typed there is refused with the same message.
    void SetCell(const QString& field, const QString& text);

    /// Asks for a file and writes the rows into it, under a line "[section]" when one is given.
    /// Returns false when nothing was written; a failure is shown.
    bool SaveGridToFile(const QString& fileName, const QString& section = {});
    /// Asks for a file and shows its rows. Returns false when the list stays as it was.
    bool LoadGridFromFile();

Q_SIGNALS:
    /// The current row or column has changed, or a new row was started.
    void CurrentChanged();
    /// A cell is about to open: the place to fill a list that depends on the row's other cells.
    /// `key` is the character that the user typed, if any. `cancel` keeps the cell closed.
    void CellOpening(GridColumn& column, QChar key, bool& cancel);
    /// The user has typed a character into the open cell.
    void CellTyped(GridColumn& column);
    /// The user has changed a cell of the current row.
    void CellChanged(GridColumn& column);
    /// The changes of the current row have gone into the list, and `Rows` returns them.
    void RowWritten();
    void CellButtonClicked(GridColumn& column);
    void RowHeightChanged();
    /// A cell of a column with `FetchStyle` is about to be drawn.
    void CellStyleWanted(GridColumn& column, int row, GridStyle& style);

private:
    RowShape Shape() const;
    void SetUpColumns();
    bool IsUntouched(const TextRow& row) const;
    int RowOf(const QVariant& bookmark) const;
    bool CanRun(Button button) const;
    void Run(Button button);

    void NewRow(GridControl&) override;
    void BeforeColEdit(GridColumn& column, QChar key, bool& cancel) override {
        Q_EMIT CellOpening(column, key, cancel);
    }
    void Change(GridColumn& column) override { Q_EMIT CellTyped(column); }
    void BeforeColUpdate(GridColumn& column, const QVariant&, bool& cancel) override;
    void AfterColUpdate(GridColumn& column) override { Q_EMIT CellChanged(column); }
    void AfterUpdate(GridControl&) override;
    void AfterDelete(GridControl&) override { Q_EMIT CurrentChanged(); }
    void RowColChange(GridControl&, const QVariant&, int) override { Q_EMIT CurrentChanged(); }
    void ButtonClick(GridColumn& column) override { Q_EMIT CellButtonClicked(column); }
    void LostFocus(GridControl&) override;
    void RowResize(GridControl&, bool&) override;
    void FetchCellStyle(GridColumn& column, const QVariant& bookmark, GridStyle& style) override;
    void FetchCellTips(GridColumn& column, int screenRow, QString& text, bool) override;
    void MouseUp(GridControl&, Qt::MouseButton button, QPoint) override;
    void PostEvent(GridControl&, int) override { Q_EMIT RowHeightChanged(); }

    const QList<ListColumn> m_columns;
    GridControl* const m_grid;
};
