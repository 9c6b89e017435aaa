#include "ui/windows/heldinput.h"

#include "ui/windows/keys.h"
#include "ui/windows/runlater.h"
#include "util/messages.h"

#include <QAbstractButton>
#include <QAbstractEventDispatcher>
#include <QAction>
#include <QApplication>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMenu>
#include <QPointer>
#include <QShortcut>
#include <QTimer>
#include <QToolButton>
#include <QWindow>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

using Doers = QList<QPointer<QObject>>;

int waits = 0;
Doers running;
Doers waited;
QList<QPointer<QWidget>> closing;
/// What they showed is gone.
QList<QPointer<QWidget>> replaced;
/// A click at one of them has been dropped.
bool hasMissed = false;
/// What is typed until then was meant for the place of such a click, and is dropped.
QDeadlineTimer textIsMissed;
/// Runs since the handlers of the user's last click or key began.
QElapsedTimer lastInput;
bool wasClick = false;
bool isTyping = false;
/// Null after a key.
QPointer<QObject> clicked;
/// When the key was pressed that closed a list last.
quint64 closingKey = 0;

/// Returns the object whose handlers run when the receiver gets a click or key, or null. For a
/// command it is the same QAction in the toolbar, in the menu and for its hot key.
QObject* DoerOf(QObject* receiver) {
    if (auto* button = qobject_cast<QToolButton*>(receiver); button && button->defaultAction())
        return button->defaultAction();
    if (auto* menu = qobject_cast<QMenu*>(receiver))
        return menu->activeAction();
    const bool doesSomething = qobject_cast<QAbstractButton*>(receiver) ||
                               qobject_cast<QAction*>(receiver) ||
                               qobject_cast<QShortcut*>(receiver);
    return doesSomething ? receiver : nullptr;
}

bool IsMissed(const QObject* receiver, QEvent::Type type) {
    const bool isClick = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    if (isClick && receiver->isWidgetType()) {
        const auto* hit = static_cast<const QWidget*>(receiver);
        hasMissed |= std::ranges::any_of(replaced, [&](const QPointer<QWidget>& place) {
            return place && (place == hit || place->isAncestorOf(hit));
        });
    }
    return hasMissed;
}

bool IsHotKey(const QEvent& event) {
    return event.type() == QEvent::KeyPress && static_cast<const QKeyEvent&>(event).modifiers() &
                                                   (Qt::ControlModifier | Qt::AltModifier);
}

/// Returns the text that a key would write, which may be a line end, or an empty one.
QString TextOf(const QEvent& event) {
    const auto* key =
        event.type() == QEvent::KeyPress ? static_cast<const QKeyEvent*>(&event) : nullptr;
    return key && key->key() != Qt::Key_Escape ? key->text() : QString();
}

// In milliseconds.
constexpr int pauseInText = 1500;
constexpr int pauseAfterHotKey = 5000;

/// Drops what is typed for at least so long.
void DropTexts(int milliseconds) {
    textIsMissed.setRemainingTime(std::max<qint64>(textIsMissed.remainingTime(), milliseconds));
}

/// The second half of a double click whose first one was dropped must hit nothing, and the rest of
/// a text must not go to the former cell.
bool IsRestOfMissedClick(const QObject* receiver, const QEvent& event) {
    // A window also gets the second half of a double click as a press.
    if (event.type() == QEvent::MouseButtonPress && receiver->isWidgetType())
        textIsMissed = {};
    if (textIsMissed.hasExpired())
        return false;
    const QString text = TextOf(event);
    // Whoever presses Enter again and again is heard after the pause.
    if (!text.isEmpty() && text.front().isPrint())
        DropTexts(pauseInText);
    return !text.isEmpty() || event.type() == QEvent::MouseButtonDblClick;
}

void HeldInputIsDelivered() {
    waited.clear();
    replaced.clear();
    if (std::exchange(hasMissed, false))
        HeldInput::ClickHasMissed();
    for (const QPointer<QWidget>& window : std::exchange(closing, {})) {
        const QWidget* modal = QApplication::activeModalWidget();
        if (window && (!modal || modal == window))
            window->close();
    }
}

/// Waits until the held events have been delivered. They can arrive after the timers of the next
/// turn of the event loop, but before those of the one after that. If another `Wait` has begun,
/// this starts again when it ends.
void LetHeldInputCome(int turns) {
    // The connection to an X server does not deliver the events that it has held back until it is
    // woken.
    QAbstractEventDispatcher::instance()->wakeUp();
    RunLater(qApp, [turns] {
        if (waits > 0)
            return;
        if (turns > 1)
            LetHeldInputCome(turns - 1);
        else
            HeldInputIsDelivered();
    });
}

}  // namespace

HeldInput::Handler::Handler(QObject* receiver, const QEvent& event) : m_wasTyping(isTyping) {
    const bool isRelease =
        event.type() == QEvent::MouseButtonRelease || event.type() == QEvent::KeyRelease;
    QObject* doer = DoerOf(receiver);
    m_counts = doer != nullptr;
    if (!isRelease) {
        lastInput.start();
        wasClick = event.isPointerEvent();
        clicked = wasClick ? receiver : nullptr;
    }
    // A blank presses a button, and a letter chooses an item of a menu.
    isTyping = event.type() == QEvent::KeyPress && !doer && !qobject_cast<QMenu*>(receiver) &&
               WritesText(static_cast<const QKeyEvent&>(event));
    if (m_counts)
        running.append(doer);
}

HeldInput::Handler::~Handler() {
    isTyping = m_wasTyping;
    if (m_counts)
        running.removeLast();
}

void HeldInput::WaitBegins() {
    ++waits;
}

void HeldInput::WaitEnds() {
    --waits;
    waited += running;
    LetHeldInputCome(2);
}

bool HeldInput::IsWaiting() {
    return waits > 0;
}

bool HeldInput::WasLongEnoughToClick() {
    return lastInput.isValid() && lastInput.hasExpired(longEnoughToClick);
}

bool HeldInput::WasClick() {
    return wasClick;
}

bool HeldInput::WasClickIn(const QWidget& place) {
    const auto* hit = qobject_cast<const QWidget*>(clicked);
    return hit && place.isAncestorOf(hit);
}

bool HeldInput::IsTyping() {
    return isTyping;
}

void HeldInput::AfterClick(QObject& owner, const std::function<void()>& work) {
    if (QApplication::mouseButtons() == Qt::NoButton)
        RunLater(&owner, work);
    else
        QTimer::singleShot(20, &owner, [&owner, work] { AfterClick(owner, work); });
}

void HeldInput::ClickHasMissed() {
    DropTexts(pauseInText);
    Messages::Installed().ShowNotice(u"Таблица обновилась, щёлкните ещё раз"_s, 5);
}

void HeldInput::DropClicksAt(const QList<QWidget*>& places) {
    for (QWidget* place : places)
        replaced.append(place);
    LetHeldInputCome(2);
}

bool HeldInput::IsDroppingClicks() {
    return !replaced.isEmpty();
}

HeldInput::KeyInList::KeyInList(QObject* receiver, const QEvent& event) {
    auto* window =
        event.type() == QEvent::ShortcutOverride ? qobject_cast<QWindow*>(receiver) : nullptr;
    if (!window || window->type() != Qt::Popup || !window->isVisible())
        return;
    m_list = window;
    m_time = static_cast<const QKeyEvent&>(event).timestamp();
}

HeldInput::KeyInList::~KeyInList() {
    if (m_list && !m_list->isVisible())
        closingKey = m_time;
}

QObject* HeldInput::ReceiverOf(const QEvent& event, QObject* receiver) {
    const bool isKey = event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
    auto* window = isKey ? qobject_cast<QWindow*>(receiver) : nullptr;
    if (window && static_cast<const QKeyEvent&>(event).timestamp() == closingKey)
        return receiver;
    while (window && !window->isVisible())
        window = window->transientParent();
    return window ? window : receiver;
}

bool HeldInput::IsDropped(QObject* receiver, const QEvent& event) {
    // Qt needs every release to know which buttons are pressed.
    const bool release =
        event.type() == QEvent::MouseButtonRelease || event.type() == QEvent::KeyRelease;
    if (!release && (IsMissed(receiver, event.type()) || IsRestOfMissedClick(receiver, event))) {
        // The user may wait for the new record before he types its first value.
        if (IsHotKey(event))
            DropTexts(pauseAfterHotKey);
        return true;
    }
    if (const auto* window = qobject_cast<QWindow*>(receiver))
        return !window->isVisible() && !release;
    const QObject* doer = DoerOf(receiver);
    if (!doer || !waited.contains(doer))
        return false;
    // If a handler of `pressed` has waited, the button would stay pressed without its release.
    if (auto* button = qobject_cast<QAbstractButton*>(receiver); button && release)
        button->setDown(false);
    return true;
}

void HeldInput::Close(QWidget& window) {
    if (!closing.contains(&window))
        closing.append(&window);
}
