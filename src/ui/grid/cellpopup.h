#pragma once

#include <QRect>
#include <QSize>
#include <QString>
#include <QVariant>

#include <functional>

class QWidget;

/// A list that opens under a cell: of a column's items, or of many columns.
class CellPopup {
public:
    virtual ~CellPopup() = default;

    /// Called when the user clicks a line.
    std::function<void()> clicked;

    virtual QWidget& Window() = 0;
    virtual QSize WantedSize() const = 0;

    // The chosen line; at first there is none.

    /// The first line with that text, or whose text begins so. False, and none is chosen, when
    /// there is none.
    virtual bool Find(const QString& text, bool beginning) = 0;
    virtual void MoveBy(int lines) = 0;
    virtual bool HasChoice() const = 0;
    virtual QVariant Value() const = 0;
    virtual QString Text() const = 0;
};

/// Under the cell, or above it where there is more room; always on the cell's screen.
QRect PlaceAtCell(const QRect& cell, QSize wanted);
