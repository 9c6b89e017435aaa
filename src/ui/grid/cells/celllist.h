#pragma once

#include "ui/grid/cellpopup.h"
#include "util/text/listedtexts.h"

#include <QObject>
#include <QPointer>

#include <memory>
#include <optional>

class GridColumn;
class GridDropDown;
class QKeyEvent;
class QMouseEvent;
class Recordset;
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

    /// Call it when a cell is opened.
    void Begin();
    /// Updates the list after the user has typed into the open cell.
    void Follow(GridColumn& column, const QString& typed);
    /// Returns the texts of the list that equal `typed`, or else those that begin with it.
    QStringList Fitting(GridColumn& column, const QString& typed);
    /// Returns which entry a typed text stands for. For `proposed` see the function of this name in
    /// `listedtexts.h`.
    ListedAnswer AnswerFor(GridColumn& column, const QString& typed, bool beginning,
                           const QString& proposed = {});
    /// Returns the value of the entry with this text, ignoring letter case.
    std::optional<QVariant> ValueOf(const GridColumn& column, const QString& text) const;

    /// An entry that the user has chosen.
    struct Line {
        QVariant value;
        GridDropDown* dropDown = nullptr;  ///< Null for one of the column's own items.
    };
    /// Returns the line that the arrow keys have marked, and whose text stands in the cell. It is
    /// then the current row of its list and no longer marked.
    std::optional<Line> TakeMarked();
    /// Call it when the cell gets another text.
    void Unmark() { m_marked.reset(); }

    bool eventFilter(QObject* watched, QEvent* event) override;

Q_SIGNALS:
    /// Emitted after the list was closed. `dropDown` is null when a column's own item was chosen.
    void Chosen(const QVariant& value, GridDropDown* dropDown);

private:
    /// A marked line, which may be the second of two with the same text.
    struct Marked {
        QVariant value;
        std::shared_ptr<Recordset> rows;  ///< Null for one of the column's own items.
        QVariant bookmark;
    };
    /// The text in the cell before a line was marked.
    struct Before {
        QString text;
        int selStart = 0;
        int selLength = 0;
    };

    CellPopup* Popup() const;
    bool CloseByClick(const QMouseEvent& click);
    void MoveBy(int lines);
    void BringBackTyped();
    /// Takes the clicked line.
    void Choose();
    QStringList Texts(GridColumn& column, const QString& typed, bool beginning);

    GridParts& m_parts;
    std::shared_ptr<CellPopup> m_items;
    QPointer<GridDropDown> m_dropDown;
    /// The column for which the list was last loaded. Many columns may share one drop-down.
    const GridColumn* m_readFor = nullptr;
    std::optional<Marked> m_marked;
    Before m_before;
    bool m_isTyped = false;  ///< The user has typed since the cell was opened.
    /// The next step of the arrow keys goes on from the current line, and doesn't mark it.
    bool m_goesOn = false;
};
