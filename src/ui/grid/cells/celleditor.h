#pragma once

#include "ui/grid/cells/cellbox.h"
#include "ui/grid/cells/celllist.h"
#include "util/values/typedtext.h"

#include <QPersistentModelIndex>
#include <QPointer>
#include <QStyledItemDelegate>
#include <QVariant>

#include <optional>
#include <utility>

class GridColumn;
struct GridParts;

/// Edits the current cell. Only the grid closes it: it stays open when the focus moves to another
/// window or when Qt tries to close it.
class CellEditor : public QStyledItemDelegate {
    Q_OBJECT

public:
    explicit CellEditor(GridParts& parts);

    bool IsOpen() const { return m_column; }
    bool IsOpenIn(const GridColumn& column) const { return m_column == &column; }
    int Line() const { return m_index.row(); }
    /// Returns null while no cell is open, and for a check box.
    CellBox* Box() const { return m_box; }
    CellList& List() { return m_list; }

    /// Opens a cell of the current row, however the user does it. `key` is the character that he
    /// typed. Returns false when the cell may not be opened.
    bool Open(GridColumn& column, QChar key = {});
    /// Changes a check box that the user has seen ticked or not.
    void Toggle(GridColumn& column, bool wasTicked);
    /// Writes the text into the row and closes the cell. Returns false when the value was refused;
    /// the cell then stays open with its text. With `leavesRow` the user goes on elsewhere, so a
    /// message tells him that.
    bool Close(bool leavesRow = false);
    /// Returns true when the key types a character that the column's mask has no place for.
    static bool Refuses(const GridColumn& column, const QKeyEvent& key);
    /// Closes the cell without storing its text. If the row was only changed in this cell, that
    /// change is discarded too.
    void Cancel();
    /// Gives the keyboard back to the open cell.
    void TakeFocus();
    /// Call this when the user has gone elsewhere but the text was refused. What he types next
    /// replaces it, unless it has several lines.
    void ReturnToText();
    /// Must be called before the cell's line or column is removed. The text is kept.
    void RemoveBox();

    // These are called by the host and call none of its event handlers.
    QString Text() const { return m_box ? m_box->Text() : m_text; }
    /// Returns the text without the ending that the list proposes and the user has not taken yet.
    QString OwnText() const { return m_box ? m_box->Ending().OwnText() : m_text; }
    void SetText(const QString& text);
    QVariant Value() const;
    void SetValue(const QVariant& value);

    /// Call these when editing this cell has begun the edit of the row, and when that edit should
    /// outlast the cell.
    void RowBegun() { m_beganRow = true; }
    void KeepRow() { m_beganRow = false; }

    // For Qt's view.
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option,
                          const QModelIndex& index) const override;
    void setEditorData(QWidget*, const QModelIndex&) const override {}
    void destroyEditor(QWidget* editor, const QModelIndex& index) const override;
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex& index) const override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool MayOpen(GridColumn& column, QChar key);
    void Start(GridColumn& column, const QString& text);
    void PlaceBox() const;
    void Typed();
    void Choose(const QVariant& value, GridDropDown* dropDown);
    /// Gives the cell an entry of its list. Returns false when that has closed the cell.
    bool Take(const QVariant& value, GridDropDown* dropDown);
    /// Returns the value in the row.
    QVariant Stored() const;
    /// Returns the value for the typed text.
    Values::TypedValue Read() const;
    /// Shows the problem below the cell, and in a message to a user who goes elsewhere. Returns
    /// false. With `opensList` he then chooses from the list.
    bool Refuse(const QString& problem, bool opensList = false);
    void TellProblem(bool opensList);
    /// Returns the text in the cell when the user sees no list with it, or else an empty one.
    QString TextWithoutList() const;
    bool RefuseUnlisted();
    /// Takes the entry of the list that the typed text stands for. Returns false when there are
    /// several, which leaves the list open, or when the text must be in the list and is not.
    bool TakeFromList();
    bool Store();
    void End(bool unchanged);

    GridParts& m_parts;
    GridColumn* m_column = nullptr;
    QPersistentModelIndex m_index;
    QPointer<CellBox> m_box;
    CellList m_list;
    QString m_text;  ///< The text of a check box.
    QString m_openedText;
    std::optional<QVariant> m_exact;  ///< The value that was set, until the user changes the text.
    std::pair<int, int> m_selection;  ///< Start and length, while another widget has the focus.
    bool m_beganRow = false;
    bool m_isAsking = false;
    bool m_leavesRow = false;
    QString m_untold;  ///< What is wrong with the text, until the message about it has closed.
};
