#include "ui/windows/gesture.h"

#include "ui/windows/keys.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPointer>
#include <QWidget>

#include <algorithm>
#include <optional>

namespace {

struct Click {
    QPointer<QWidget> window;
    /// The click was beside an open list or menu and only closed it.
    bool isBeside = false;
};

struct Enter {
    QPointer<QObject> window;
    quint64 time = 0;  ///< In milliseconds of the window system, for a held key of its last repeat.
};

Click lastClick;
std::optional<Enter> lastEnter;  ///< Empty when another key or button was pressed after it.
quint64 lastRelease = 0;

/// Returns whether the place lies in an open list, in a menu or in one of its submenus.
bool IsInPopup(QPoint place) {
    return std::ranges::any_of(QApplication::topLevelWidgets(), [place](const QWidget* window) {
        return window->windowType() == Qt::Popup && window->isVisible() &&
               window->frameGeometry().contains(place);
    });
}

void Remember(QWidget& window, const QMouseEvent& press) {
    const bool isBeside =
        window.windowType() == Qt::Popup && !IsInPopup(press.globalPosition().toPoint());
    lastClick = {&window, isBeside};
    lastEnter.reset();
}

bool IsRestOfEnter(QObject* window, const QKeyEvent& key) {
    if (!IsEnter(key)) {
        lastEnter.reset();
        return false;
    }
    // On a busy machine, Qt takes some repeats of a held key for a release and a new press.
    const bool isHeld = key.isAutoRepeat() || key.timestamp() == lastRelease;
    const bool isRest =
        lastEnter && lastEnter->window != window &&
        (isHeld ||
         key.timestamp() < lastEnter->time + quint64(QApplication::doubleClickInterval()));
    if (!isRest)
        lastEnter = {window, key.timestamp()};
    else if (isHeld)
        lastEnter->time = key.timestamp();
    return isRest;
}

}  // namespace

bool Gesture::BeganElsewhere(QObject* receiver, const QEvent& event) {
    // A list hands its keys on to its cell, so only the events of the window system count.
    if (receiver->isWindowType()) {
        QObject* popup = QApplication::activePopupWidget();
        if (event.type() == QEvent::KeyPress)
            return IsRestOfEnter(popup ? popup : receiver, static_cast<const QKeyEvent&>(event));
        if (event.type() == QEvent::KeyRelease)
            lastRelease = static_cast<const QKeyEvent&>(event).timestamp();
        return false;
    }
    if (!receiver->isWidgetType())
        return false;
    QWidget& window = *static_cast<QWidget*>(receiver)->window();
    if (event.type() == QEvent::MouseButtonPress)
        Remember(window, static_cast<const QMouseEvent&>(event));
    return event.type() == QEvent::MouseButtonDblClick && lastClick.window != &window &&
           !lastClick.isBeside;
}
