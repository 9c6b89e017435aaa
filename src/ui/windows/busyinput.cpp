#include "ui/windows/busyinput.h"

#include "ui/windows/heldinput.h"
#include "ui/windows/runlater.h"

#include <QApplication>
#include <QBackingStore>
#include <QKeyEvent>
#include <QPaintDevice>
#include <QScopedValueRollback>
#include <QWindow>

#include <algorithm>
#include <iterator>
#include <typeinfo>
#include <utility>

namespace {

using BusyInput::HeldEvent;

std::deque<HeldEvent> held;
/// Whoever runs now may still use them.
QList<QPointer<QObject>> doomed;
const QEvent* delivered = nullptr;
bool looking = false;
bool passing = false;
bool stopped = false;
/// The user has not asked for the work, so Esc and clicks are meant for something else.
bool unasked = false;

bool IsKeyOrClick(QEvent::Type type) {
    switch (type) {
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::Shortcut:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::Wheel:
            return true;
        default:
            return false;
    }
}

bool IsEscape(const QEvent& event) {
    const bool isKey = event.type() == QEvent::KeyPress || event.type() == QEvent::ShortcutOverride;
    return isKey && static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape;
}

/// Returns the picture of a window, or null when it has none yet or is just being painted.
QBackingStore* PictureOf(const QWidget& window) {
    QBackingStore* picture = window.isVisible() ? window.backingStore() : nullptr;
    const QPaintDevice* pixels = picture ? picture->paintDevice() : nullptr;
    return pixels && !pixels->paintingActive() ? picture : nullptr;
}

/// Does not paint, since a table might read its rows.
void ShowLastPicture(const QObject* window) {
    for (const QWidget* widget : QApplication::topLevelWidgets()) {
        if (widget->windowHandle() != window)
            continue;
        if (QBackingStore* picture = PictureOf(*widget))
            picture->flush(QRect(QPoint(), widget->size()));
    }
}

/// Returns false when the event can't be copied, as some of Qt's own.
bool Hold(QObject* receiver, const QEvent& event) {
    std::unique_ptr<QEvent> copy(event.clone());
    const QEvent& copied = *copy;
    const bool isWhole = typeid(copied) == typeid(event);
    if (isWhole)
        held.push_back({receiver, std::move(copy)});
    return isWhole;
}

bool Pass(QObject* receiver, QEvent& event) {
    const QScopedValueRollback pass(passing, true);
    qApp->notify(receiver, &event);
    return true;
}

void DeliverHeld() {
    while (!held.empty()) {
        const HeldEvent next = std::move(held.front());
        held.pop_front();
        // A handler may run an event loop of its own, where the rest must come too.
        if (!held.empty())
            RunLater(qApp, DeliverHeld);
        const QScopedValueRollback<const QEvent*> once(delivered, next.event.get());
        if (next.receiver)
            QCoreApplication::sendEvent(next.receiver, next.event.get());
    }
}

}  // namespace

bool BusyInput::Look() {
    const QScopedValueRollback look(looking, true);
    QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers |
                                    QEventLoop::X11ExcludeTimers);
    return stopped;
}

bool BusyInput::HasInput() {
    unasked = true;
    Look();
    return std::ranges::any_of(held, [](const HeldEvent& each) {
        return IsKeyOrClick(each.event->type()) || each.event->type() == QEvent::Close;
    });
}

void BusyInput::DropKeys() {
    HasInput();
    std::erase_if(held, [](const HeldEvent& each) {
        return each.event->type() == QEvent::KeyPress || each.event->type() == QEvent::Shortcut;
    });
    Deliver();
}

BusyInput::KeysFor::KeysFor(QWidget& window) : m_window(&window) {
    HasInput();
    Take();
    Deliver();
}

BusyInput::KeysFor::~KeysFor() {
    Take();
    if (!m_window || m_window->isHidden() || m_keys.empty())
        return;
    for (HeldEvent& key : m_keys)
        key.receiver = m_window->windowHandle();
    held.insert(held.begin(), std::move_iterator(m_keys.begin()), std::move_iterator(m_keys.end()));
    RunLater(qApp, DeliverHeld);
}

/// Takes the keys that are held back now.
void BusyInput::KeysFor::Take() {
    const auto isOther = [](const HeldEvent& each) {
        return each.event->type() != QEvent::KeyPress && each.event->type() != QEvent::KeyRelease;
    };
    const auto keys = std::ranges::stable_partition(held, isOther);
    std::ranges::move(keys, std::back_inserter(m_keys));
    held.erase(keys.begin(), keys.end());
}

void BusyInput::Paint(QWidget& widget) {
    if (PictureOf(*widget.window()))
        widget.repaint();
}

bool BusyInput::IsClosing() {
    return std::ranges::any_of(
        held, [](const HeldEvent& each) { return each.event->type() == QEvent::Close; });
}

void BusyInput::Deliver() {
    if (std::exchange(stopped, false))
        std::erase_if(held, [](const HeldEvent& each) { return IsKeyOrClick(each.event->type()); });
    for (const QPointer<QObject>& object : std::exchange(doomed, {})) {
        if (object)
            object->deleteLater();
    }
    const bool wasUnasked = std::exchange(unasked, false);
    if (held.empty())
        return;
    RunLater(qApp, DeliverHeld);
    if (wasUnasked)
        return;
    // Clicks on the button that has started the work must not start it again.
    HeldInput::WaitBegins();
    HeldInput::WaitEnds();
}

bool BusyInput::IsLooking() {
    return looking;
}

bool BusyInput::Holds(QObject* receiver, QEvent& event) {
    if (passing)
        return false;
    const bool isForWindow = receiver->isWindowType();
    if (!looking) {
        // What comes later must not overtake what is held.
        if (held.empty() || &event == delivered || !isForWindow || !IsKeyOrClick(event.type()))
            return false;
        return Hold(receiver, event);
    }
    if (IsEscape(event) && !unasked) {
        stopped = true;
        event.accept();
        return true;
    }
    switch (event.type()) {
        // These ask for something that is needed now.
        case QEvent::ShortcutOverride:
        case QEvent::InputMethodQuery:
            return Pass(receiver, event);
        case QEvent::DeferredDelete:
            doomed.append(receiver);
            return true;
        case QEvent::MouseMove:
        case QEvent::HoverMove:
            return true;
        // A window gets the second one where another has gone that lay on it.
        case QEvent::Expose:
        case QEvent::Paint:
            ShowLastPicture(receiver);
            break;
        case QEvent::Close:
            stopped = !unasked;
            break;
        default:
            break;
    }
    return Hold(receiver, event) || Pass(receiver, event);
}
