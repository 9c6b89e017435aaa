#include "ui/user.h"

#include "ui/controls/scrollpane.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/heldinput.h"
#include "ui/windows/wait.h"

#include <QApplication>
#include <QEventLoop>
#include <QHeaderView>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTableView>
#include <QTest>
#include <QThread>
#include <QTimer>
#include <QWindow>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// Qt Test delivers input at once. Only this private class of Qt puts it into the queue.
class Q_GUI_EXPORT QWindowSystemInterface {
public:
    struct AsynchronousDelivery;
    template <class Delivery>
    static bool handleMouseEvent(QWindow*, const QPointF& local, const QPointF& global,
                                 Qt::MouseButtons, Qt::MouseButton, QEvent::Type,
                                 Qt::KeyboardModifiers, Qt::MouseEventSource);
    template <class Delivery>
    static bool handleKeyEvent(QWindow*, QEvent::Type, int key, Qt::KeyboardModifiers,
                               const QString& text, bool repeats, ushort count);
    static int windowSystemEventsQueued();
};
using Queue = QWindowSystemInterface::AsynchronousDelivery;

namespace {

QTableView& ViewOf(const GridControl& grid) {
    // Layouts are applied by posted events.
    QApplication::processEvents();
    return *grid.findChild<QTableView*>();
}

int IndexOf(const GridControl& grid, const QString& field) {
    const GridColumn* column = grid.FindColumn(field);
    return column ? column->ColIndex() : -1;
}

/// Does the work of a window manager, which the tests run without.
void Activate(QWidget& window) {
    if (QApplication::activePopupWidget() || window.isActiveWindow())
        return;
    window.activateWindow();
    QApplication::processEvents();
}

/// Returns the window that gets the keys. When the active one was closed, that is the modal window
/// or else the one that was shown last.
QWindow* KeyboardWindow() {
    QApplication::processEvents();
    QWidget* window = QApplication::activePopupWidget();
    if (!window)
        window = QApplication::activeModalWidget();
    if (!window)
        window = QApplication::activeWindow();
    for (const QWindow* each : QGuiApplication::topLevelWindows()) {
        if ((!window || !window->isVisible()) && each->isVisible() && each->type() != Qt::ToolTip)
            window = QWidget::find(each->winId());
    }
    if (!window || !window->isVisible()) {
        ADD_FAILURE() << "no window is shown that could take a key";
        return nullptr;
    }
    Activate(*window);
    return window->windowHandle();
}

void UseKey(QTest::KeyAction action, Qt::Key key, const QString& text,
            Qt::KeyboardModifiers modifiers) {
    if (QWindow* window = KeyboardWindow())
        QTest::sendKeyEvent(action, window, key, text, modifiers);
}

/// Returns the character that a keyboard sends with a key, if any.
QString TextOf(Qt::Key key, Qt::KeyboardModifiers modifiers) {
    switch (key) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
            return u"\r"_s;
        case Qt::Key_Tab:
            return u"\t"_s;
        default:
            if (key > 0xffff || modifiers & Qt::ControlModifier)
                return {};
            return modifiers & Qt::ShiftModifier ? QChar(key) : QChar(key).toLower();
    }
}

/// Scrolls a dialog that is too high for its screen until the place can be clicked.
void ScrollTo(const QWidget& widget, QPoint point) {
    for (QWidget* around = widget.parentWidget(); around; around = around->parentWidget()) {
        auto* area = dynamic_cast<ScrollPane*>(around);
        if (!area)
            continue;
        const QPoint place = widget.mapTo(area->widget(), point);
        area->ensureVisible(place.x(), place.y());
    }
}

void UseMouse(QTest::MouseAction action, const Spot& spot, Qt::MouseButton button,
              Qt::KeyboardModifiers modifiers = {}) {
    if (!spot.widget)
        return;
    QWidget& window = *spot.widget->window();
    if (!window.windowHandle()) {
        ADD_FAILURE() << "the window under the mouse was never shown";
        return;
    }
    if (action != QTest::MouseMove) {
        // He looks before he clicks.
        for (int turn = 0; turn < 3 && HeldInput::IsDroppingClicks(); ++turn)
            QApplication::processEvents();
        Activate(window);
        ScrollTo(*spot.widget, spot.point);
    }
    QTest::mouseEvent(action, window.windowHandle(), button, modifiers,
                      spot.widget->mapTo(&window, spot.point));
}

int halvesToCome = 0;

/// Runs one half of a double click or double Enter now and the other one some milliseconds later.
void DoTwice(const std::function<void()>& half) {
    half();
    ++halvesToCome;
    QTimer::singleShot(10, [half] {
        --halvesToCome;
        half();
    });
}

/// Leaves a click in the queue of the window system.
void QueueClick(QWidget& window, QPoint place) {
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        const bool down = type == QEvent::MouseButtonPress;
        QWindowSystemInterface::handleMouseEvent<Queue>(
            window.windowHandle(), window.mapFromGlobal(place), place,
            down ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, type, {},
            Qt::MouseEventNotSynthesized);
    }
}

}  // namespace

Spot CellOf(const GridControl& grid, int row, const QString& field) {
    QTableView& view = ViewOf(grid);
    const QModelIndex cell = view.model()->index(row, IndexOf(grid, field));
    view.scrollTo(cell);
    return {*view.viewport(), view.visualRect(cell).center()};
}

Spot ButtonOf(const GridControl& grid, int row, const QString& field) {
    const Spot cell = CellOf(grid, row, field);
    const QRect rect = ViewOf(grid).visualRect(ViewOf(grid).indexAt(cell.point));
    return {*cell.widget, {rect.right() - 8, rect.top() + 8}};
}

Spot HeadingOf(const GridControl& grid, const QString& field) {
    const QHeaderView& header = *ViewOf(grid).horizontalHeader();
    const int index = IndexOf(grid, field);
    const int x = header.sectionViewportPosition(index) + header.sectionSize(index) / 2;
    return {*header.viewport(), {x, header.height() / 2}};
}

Spot SelectorOf(const GridControl& grid, int row) {
    const QHeaderView& header = *ViewOf(grid).verticalHeader();
    const int y = header.sectionViewportPosition(row) + header.sectionSize(row) / 2;
    return {*header.viewport(), {header.width() / 2, y}};
}

void User::Click(const Spot& spot, Qt::KeyboardModifiers modifiers) {
    UseMouse(QTest::MouseClick, spot, Qt::LeftButton, modifiers);
}

void User::RightClick(const Spot& spot) {
    UseMouse(QTest::MouseClick, spot, Qt::RightButton);
}

void User::DoubleClick(const Spot& spot) {
    UseMouse(QTest::MouseDClick, spot, Qt::LeftButton);
}

void User::Drag(const Spot& from, QPoint to, Qt::MouseButton button) {
    // In pixels of the window, since the widget may move with the mouse.
    QWidget& window = *from.widget->window();
    const Spot start(window, from.widget->mapTo(&window, from.point));
    const Spot end(window, from.widget->mapTo(&window, to));
    const Spot halfway(window, (start.point + end.point) / 2);
    UseMouse(QTest::MousePress, start, button);
    Hover(halfway);
    Hover(end);
    UseMouse(QTest::MouseRelease, end, button);
}

void User::Hover(const Spot& spot) {
    UseMouse(QTest::MouseMove, spot, Qt::NoButton);
}

void User::Press(Qt::Key key, Qt::KeyboardModifiers modifiers) {
    if (key == Qt::Key_Tab && modifiers & Qt::ShiftModifier)
        key = Qt::Key_Backtab;
    UseKey(QTest::Click, key, TextOf(key, modifiers), modifiers);
}

void User::Hold(Qt::Key key) {
    UseKey(QTest::Press, key, TextOf(key, {}), {});
}

void User::Release(Qt::Key key) {
    UseKey(QTest::Release, key, TextOf(key, {}), {});
}

void User::Type(const QString& text) {
    for (const QChar sign : text) {
        if (sign == u'\n')
            Press(Qt::Key_Return);
        else if (sign == u'\t')
            Press(Qt::Key_Tab);
        else
            UseKey(QTest::Click, Qt::Key(sign.toUpper().unicode()), sign, {});
    }
}

void User::Keys(const QString& steps) {
    static const QRegularExpression step(uR"('([^']*)'|\S+)"_s);
    for (const QRegularExpressionMatch& match : step.globalMatch(steps)) {
        if (match.hasCaptured(1)) {
            Type(match.captured(1));
        } else {
            const QKeyCombination key = QKeySequence(match.captured())[0];
            Press(key.key(), key.keyboardModifiers());
        }
    }
}

void User::Clicks(QWidget& control) {
    QueueClick(*control.window(), control.mapToGlobal(control.rect().center()));
}

void User::Types(QWidget& window, Qt::Key key, Qt::KeyboardModifiers modifiers) {
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QWindowSystemInterface::handleKeyEvent<Queue>(window.windowHandle(), type, key, modifiers,
                                                      TextOf(key, modifiers), false, 1);
    }
}

void User::ClicksTwice(const Spot& spot) {
    const QPoint place = spot.widget->mapToGlobal(spot.point);
    const auto click = [place] {
        QWidget* popup = QApplication::activePopupWidget();
        if (QWidget* hit = popup ? popup : QApplication::widgetAt(place))
            QueueClick(*hit->window(), place);
    };
    DoTwice(click);
}

void User::TypesTwice(Qt::Key key) {
    const auto type = [key] {
        if (QWidget* window = QApplication::activePopupWidget() ? QApplication::activePopupWidget()
                                                                : QApplication::activeWindow())
            Types(*window, key);
    };
    DoTwice(type);
}

void User::Repeats(Qt::Key key) {
    if (QWindow* window = KeyboardWindow())
        QWindowSystemInterface::handleKeyEvent<Queue>(window, QEvent::KeyPress, key, {},
                                                      TextOf(key, {}), true, 1);
    QApplication::processEvents();
}

void User::Rest() {
    Pause(QApplication::doubleClickInterval() / 1000.0 + 0.05);
}

void User::ClicksCloseBox(QWidget& window) {
    window.windowHandle()->close();
}

void RunProgram(std::vector<std::function<void()>> steps) {
    QEventLoop loop;
    size_t next = 0;
    // A click that closes the last box may still be on its way.
    int patience = 100;
    int levelOfStep = 0;
    std::function<void()> tick = [&] {
        // A step that lets events run is not over; one that opened a modal window is a level below.
        const int level = QThread::currentThread()->loopLevel();
        const bool isInputLeft =
            halvesToCome > 0 || QWindowSystemInterface::windowSystemEventsQueued() > 0;
        if (level == levelOfStep || isInputLeft)
            return QTimer::singleShot(20, &loop, tick);
        if (next == steps.size() && !Wait::IsRunning()) {
            QWidget* left = QApplication::activeModalWidget();
            if (left && patience-- > 0)
                return QTimer::singleShot(20, &loop, tick);
            if (left) {
                ADD_FAILURE() << "still open: " << left->metaObject()->className();
                left->close();
            }
            return loop.quit();
        }
        // First, so that it goes on while the step keeps a box or a modal window open.
        QTimer::singleShot(20, &loop, tick);
        if (Wait::IsRunning())
            return;
        const QScopedValueRollback running(levelOfStep, level);
        steps[next++]();
    };
    QTimer::singleShot(0, &loop, tick);
    loop.exec();
}
