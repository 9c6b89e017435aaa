#pragma once

#include "ui/grid/cellpopup.h"

#include <QObject>
#include <QPointer>

#include <memory>

class GridColumn;
class GridDropDown;
class QKeyEvent;
struct GridParts;

/// The list under an open cell: the column's items, or the list of many columns attached to it.
/// The keyboard stays with the cell.
class CellList : public QObject {
    Q_OBJECT

public:
    explicit CellList(GridParts& parts) : m_parts(parts) {}

    static bool Exists(const GridColumn& column);
    bool IsOpen() const;
    /// Lets the host read what is looked for.
    void Read(GridColumn& column, const QString& text, bool beginning);
    /// Opens the cell too; nothing happens when that is refused.
    void Open(GridColumn& column, const QString& typed = {});
    void Close();
    /// True when the open list took the key.
    bool Press(const QKeyEvent& event);

    /// Something was typed into the open cell.
    void Follow(GridColumn& column, const QString& typed);
    /// The first text of the list that begins so; empty when there is none.
    QString Completion(GridColumn& column, const QString& typed);
    static bool Has(const GridColumn& column, const QString& text);

    bool eventFilter(QObject* watched, QEvent* event) override;

Q_SIGNALS:
    /// The list is closed by then. Nothing for a column's own items.
    void Chosen(const QVariant& value, GridDropDown* dropDown);

private:
    CellPopup* Popup() const;
    void MoveBy(int lines);
    /// False when no line is chosen.
    bool Choose();

    GridParts& m_parts;
    std::shared_ptr<CellPopup> m_items;
    QPointer<GridDropDown> m_dropDown;
    bool m_isMoved = false;  ///< The user went to a line by the keys.
};
