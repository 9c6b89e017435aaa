#pragma once

#include <QPoint>
#include <QPointer>
#include <QWidget>

#include <functional>
#include <vector>

class GridControl;

/// A point on the screen, given in the pixels of a widget. A widget alone means its centre.
struct Spot {
    Spot(QWidget& widget) : Spot(widget, widget.rect().center()) {}
    Spot(QWidget& widget, QPoint point) : widget(&widget), point(point) {}

    QPointer<QWidget> widget;
    QPoint point;
};

/// Returns the centre of a cell and scrolls it into view. Rows count from 0.
Spot CellOf(const GridControl& grid, int row, const QString& field);
/// Returns the button at the right end of a cell. Only the current cell shows its button.
Spot ButtonOf(const GridControl& grid, int row, const QString& field);
/// Returns the centre of a column's heading.
Spot HeadingOf(const GridControl& grid, const QString& field);
/// Returns the centre of the record selector that marks a row.
Spot SelectorOf(const GridControl& grid, int row);

/// Works the program as a person does. A click goes to a window, and Qt finds the widget under it
/// and moves the focus; a key goes to whatever has the focus. Each call returns when the program
/// has handled it, so a call that opens a modal window belongs in a step of `RunProgram`.
class User {
public:
    static void Click(const Spot& spot, Qt::KeyboardModifiers modifiers = {});
    static void RightClick(const Spot& spot);
    static void DoubleClick(const Spot& spot);
    static void Drag(const Spot& from, QPoint to, Qt::MouseButton button = Qt::LeftButton);
    static void Hover(const Spot& spot);

    static void Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {});
    /// Presses a key and keeps it down until `Release`.
    static void Hold(Qt::Key key);
    static void Release(Qt::Key key);
    /// Types a text key by key. A line feed presses Enter, a tab character presses Tab.
    static void Type(const QString& text);
    /// Presses keys by name and types texts in single quotes: "F2 'Анна Ивановна' Shift+Tab".
    static void Keys(const QString& steps);

    // These return at once and leave the input in the queue of the window system, where a `Wait`
    // holds it back.
    static void Clicks(QWidget& control);
    static void Types(QWidget& window, Qt::Key key, Qt::KeyboardModifiers modifiers = {});

    // Both halves of these go to what lies under the mouse or has the keyboard at that moment. The
    // second one comes some milliseconds later.
    static void ClicksTwice(const Spot& spot);
    static void TypesTwice(Qt::Key key);
    /// Presses a key again as a keyboard does while it is held down.
    static void Repeats(Qt::Key key);

    /// Waits until the next click or Enter can't be the second half of a double one.
    static void Rest();

    static void ClicksCloseBox(QWidget& window);
};

inline constexpr User user;

/// Runs the steps as the program runs everything: as handlers of the outermost event loop. A step
/// starts when the one before has ended or has opened a modal window, and no wait is running.
/// Returns when all are done.
void RunProgram(std::vector<std::function<void()>> steps);
