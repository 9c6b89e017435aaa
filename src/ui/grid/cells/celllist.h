#pragma once

#include "ui/grid/cellpopup.h"

#include <QObject>
#include <QPointer>

#include <memory>
#include <optional>

class GridColumn;
class GridDropDown;
class QKeyEvent;
class QMouseEvent;
struct GridParts;

/// The list under an open cell. It shows the column's items, or the `GridDropDown` that is attached
/// to the column. The cell keeps the keyboard focus.
class CellList : public QObject {
    Q_OBJECT

public:
    explicit CellList(GridParts& parts) : m_parts(parts) {}

    static bool Exists(const GridColumn& column);
    bool IsOpen() const;
    /// Lets the host load the entries that are needed.
    void Read(GridColumn& column, const QString& text, bool beginning);
    /// Opens the cell and its list. Does nothing when the cell may not be opened.
    void Open(GridColumn& column, const QString& typed = {});
    void Close();
    /// Returns true when the open list has handled the key.
    bool Press(const QKeyEvent& event);

    /// Updates the list after the user has typed into the open cell.
    void Follow(GridColumn& column, const QString& typed);
    /// Returns the texts of the list that equal `typed`. With `beginning`, when there is none,
    /// returns those that begin with it.
    QStringList Fitting(GridColumn& column, const QString& typed, bool beginning);
    /// Returns whether the user needs to choose no more. Equal values are one answer, but records
    /// of the same name are several.
    static bool IsAnswer(const GridColumn& column, const QStringList& fitting);
    /// Returns the value of the entry with this text, ignoring letter case.
    std::optional<QVariant> ValueOf(const GridColumn& column, const QString& text) const;

    bool eventFilter(QObject* watched, QEvent* event) override;

Q_SIGNALS:
    /// Emitted after the list was closed. `dropDown` is null when a column's own item was chosen.
    void Chosen(const QVariant& value, GridDropDown* dropDown);

private:
    CellPopup* Popup() const;
    bool CloseByClick(const QMouseEvent& click);
    void MoveBy(int lines);
    /// Takes the chosen line. Returns false when there is none.
    bool Choose();

    GridParts& m_parts;
    std::shared_ptr<CellPopup> m_items;
    QPointer<GridDropDown> m_dropDown;
    /// The column for which the list was last loaded. Many columns may share one drop-down.
    const GridColumn* m_readFor = nullptr;
    bool m_isMoved = false;   ///< The user chose a line with the arrow keys.
    bool m_isMarked = false;  ///< A line is shown as chosen.
};
