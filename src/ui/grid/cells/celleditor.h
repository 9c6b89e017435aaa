#pragma once

#include "ui/grid/cells/cellbox.h"
#include "ui/grid/cells/celllist.h"

#include <QPersistentModelIndex>
#include <QPointer>
#include <QStyledItemDelegate>
#include <QVariant>

#include <optional>
#include <utility>

class GridColumn;
struct GridParts;

/// The cell that is open for typing. Only the grid closes it: a box that loses the focus, or that
/// Qt wants to close, stays.
class CellEditor : public QStyledItemDelegate {
    Q_OBJECT

public:
    explicit CellEditor(GridParts& parts);

    bool IsOpen() const { return m_column; }
    bool IsOpenIn(const GridColumn& column) const { return m_column == &column; }
    int Line() const { return m_index.row(); }
    /// Nothing while it is closed, and for a check box.
    CellBox* Box() const { return m_box; }
    CellList& List() { return m_list; }

    /// Every way into a cell of the current row; `key` is what was typed. False when it stays
    /// closed.
    bool Open(GridColumn& column, QChar key = {});
    /// A click or Space on a check box.
    void Toggle(GridColumn& column);
    /// Writes the text into the row. False when it was refused: text, caret and focus stay.
    bool Close();
    /// Without its text. What this cell alone began is dropped too.
    void Cancel();
    void TakeFocus();
    /// Before its line or column goes; the text is kept.
    void RemoveBox();

    // By the host: raises no event.
    QString Text() const { return m_box ? m_box->Text() : m_text; }
    void SetText(const QString& text);
    QVariant Value() const;
    void SetValue(const QVariant& value);

    /// The row became pending by what happens in this cell, or shall stay so.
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
    void Complete(const QString& typed);
    void Choose(const QVariant& value, GridDropDown* dropDown);
    /// What the row holds, and what is meant by the text: nothing when the list lacks it.
    QVariant Stored() const;
    std::optional<QVariant> Meant() const;
    bool Store();
    void End(bool unchanged);

    GridParts& m_parts;
    GridColumn* m_column = nullptr;
    QPersistentModelIndex m_index;
    QPointer<CellBox> m_box;
    CellList m_list;
    QString m_text;  ///< Of a check box.
    QString m_openedText;
    std::optional<QVariant> m_exact;  ///< While the text is the one that this value gave.
    std::pair<int, int> m_selection;  ///< Start and length, while the focus is elsewhere.
    bool m_beganRow = false;
    bool m_isAsking = false;
    bool m_isDeleting = false;  ///< The last key took signs away.
};
