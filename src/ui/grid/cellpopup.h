#pragma once

#include <QRect>
#include <QSize>
#include <QString>
#include <QVariant>

#include <functional>

class QMouseEvent;
class QWidget;

/// A list that opens under a cell. It shows the items of a column, or a table with many columns.
class CellPopup {
public:
    virtual ~CellPopup() = default;

    /// Called when the user clicks a line.
    std::function<void()> clicked;

    virtual QWidget& Window() = 0;
    virtual QSize WantedSize() const = 0;

    // These work with the chosen line. At first no line is chosen.

    /// Chooses the first line that has this text, or with `beginning` the first that starts with
    /// it. Returns false, with no line chosen, when there is none.
    virtual bool Find(const QString& text, bool beginning) = 0;
    /// Stops showing the found line as chosen. `MoveBy` still goes on from there.
    virtual void Unmark() = 0;
    virtual void MoveBy(int lines) = 0;
    virtual bool HasChoice() const = 0;
    virtual QVariant Value() const = 0;
    virtual QString Text() const = 0;
};

/// Returns the place for a list under the cell, or above it when there is more room. It always lies
/// on the cell's screen.
QRect PlaceAtCell(const QRect& cell, QSize wanted);

/// Gives a click outside an open list to the window under the mouse. Call it when the list is
/// closed.
void PassClickOn(const QMouseEvent& click);
