#include "ui/windows/appwindow.h"

#include "data/dberror.h"
#include "ui/looks/twips.h"
#include "ui/windows/busyinput.h"
#include "ui/windows/heldinput.h"
#include "ui/windows/loadedwindows.h"
#include "ui/windows/screenroom.h"
#include "util/messages.h"

#include <QApplication>
#include <QCloseEvent>
#include <QEventLoop>
#include <QLayout>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QScreen>
#include <QTimer>
#include <QWindow>

#include <algorithm>
#include <utility>

namespace {

/// Adds the type "dialog" to a window with an owner, since window managers keep only dialogs above
/// their owners.
Qt::WindowFlags WithTypeFor(const QWidget* owner, Qt::WindowFlags flags) {
    if (!owner || (flags & Qt::WindowType_Mask) != Qt::Window)
        return flags;
    return flags | Qt::Dialog | Qt::WindowMaximizeButtonHint | Qt::WindowCloseButtonHint;
}

/// Moves the window to that place, or so far from it that all of the window is in `room`.
void MoveInto(const QRect& room, QWidget& window, QPoint place) {
    const auto within = [](int at, int size, int from, int most) {
        return std::clamp(at, from, from + std::max(0, most - size));
    };
    const QPoint to(within(place.x(), window.width(), room.x(), room.width()),
                    within(place.y(), window.height(), room.y(), room.height()));
    window.move(to);
    // Right after a window is shown, `move` doesn't know its title bar yet and would put that above
    // the screen.
    if (window.isVisible())
        window.windowHandle()->setFramePosition(to);
}

}  // namespace

QList<AppWindow*> AppWindow::s_loaded;
QPointer<AppWindow> AppWindow::s_active;

AppWindow::AppWindow(QWidget* owner)
    : QWidget(owner ? owner->window() : nullptr, WithTypeFor(owner, Qt::Window)) {
    s_loaded.append(this);
}

AppWindow::~AppWindow() {
    s_loaded.removeOne(this);
}

QString AppWindow::Name() const {
    return objectName().isEmpty() ? QString::fromLatin1(metaObject()->className()) : objectName();
}

void AppWindow::SetOwner(QWidget* owner) {
    QWidget* window = owner ? owner->window() : nullptr;
    if (window == parentWidget())
        return;
    // Setting a parent hides the window for a moment, which must not end `OpenModal`.
    QEventLoop* modalLoop = std::exchange(m_modalLoop, nullptr);
    const bool wasHidden = isHidden();
    setParent(window, WithTypeFor(window, windowFlags()));
    setHidden(wasHidden);
    m_modalLoop = modalLoop;
}

void AppWindow::Open() {
    const QWidget* modal = QApplication::activeModalWidget();
    ShowWithKeys(modal && modal != this ? Qt::ApplicationModal : Qt::NonModal);
}

bool AppWindow::OpenModal() {
    if (m_modalLoop) {
        raise();
        return false;
    }
    hide();
    ShowWithKeys(Qt::ApplicationModal);
    if (!isHidden()) {
        QEventLoop loop;
        const QScopedValueRollback running(m_modalLoop, &loop);
        loop.exec();
    }
    // The loop also ends when the program does, while the window is still visible.
    hide();
    return m_loaded;
}

/// Shows the window and, if it takes them, gives it the keys that were pressed before.
void AppWindow::ShowWithKeys(Qt::WindowModality modality) {
    if (isActiveWindow() || !TakesEarlierKeys())
        return Show(modality);
    const BusyInput::KeysFor keys(*this);
    Show(modality);
    if (!isHidden())
        WaitForKeyboard();
}

/// Leaves keys unread until the window is active, since Qt would give them to the window below, or
/// drop them.
void AppWindow::WaitForKeyboard() {
    QEventLoop loop;
    connect(windowHandle(), &QWindow::activeChanged, &loop, &QEventLoop::quit);
    connect(windowHandle(), &QWindow::visibleChanged, &loop, &QEventLoop::quit);
    // The user may be working in another program.
    QTimer::singleShot(500, &loop, &QEventLoop::quit);
    if (!isActiveWindow())
        loop.exec(QEventLoop::ExcludeUserInputEvents);
}

void AppWindow::Show(Qt::WindowModality modality) {
    if (!m_loaded)
        return;
    if (isHidden())
        setWindowModality(modality);
    if (!std::exchange(m_shownBefore, true)) {
        setObjectName(Name());
        Load();
    }
    if (!m_loaded)
        return;
    // Otherwise the layout would set its own minimum, which may be larger than the screen.
    KeepMinimum();
    if (!testAttribute(Qt::WA_Moved))
        PlaceInMiddle();
    if (isHidden() && !parentWidget()) {
        // Keeps a modal window above the window that it blocks.
        const QWidget* below = isModal() ? QApplication::activeWindow() : nullptr;
        winId();
        windowHandle()->setTransientParent(below ? below->windowHandle() : nullptr);
    }
    setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    raise();
    activateWindow();
}

void AppWindow::PlaceInMiddle() {
    if (!testAttribute(Qt::WA_Resized))
        adjustSize();
    const QRect room = RoomOnScreen(*screen());
    const bool overOwner = parentWidget() && parentWidget()->isVisible();
    QRect place({}, size());
    place.moveCenter(overOwner ? parentWidget()->geometry().center() : room.center());
    MoveInto(room, *this, place.topLeft());
}

bool AppWindow::Unload() {
    if (!m_loaded)
        return true;
    // While `AboutToClose` asks the user something, he can press the close button again.
    if (m_closing)
        return false;
    const QScopedValueRollback closing(m_closing, true);
    if (!AboutToClose())
        return false;
    // Even if an exception is thrown below, the window is unloaded.
    const auto leave = qScopeGuard([this] {
        m_loaded = false;
        s_loaded.removeOne(this);
        DestroyWhenIdle(this);
    });
    LeaveOwnedWindows();
    Unloading();
    return true;
}

void AppWindow::LeaveOwnedWindows() {
    const QList<AppWindow*> windows = s_loaded;
    for (auto window = windows.crbegin(); window != windows.crend(); ++window) {
        if ((*window)->parentWidget() == this && !(*window)->Unload())
            (*window)->SetOwner(nullptr);
    }
}

bool AppWindow::IsActive() const {
    const QWidget* modal = QApplication::activeModalWidget();
    return s_active == this && (!modal || modal == this);
}

void AppWindow::BecomeActive() {
    if (!m_loaded || s_active == this)
        return;
    const QPointer<AppWindow> previous = std::exchange(s_active, this);
    if (previous)
        previous->Deactivate();
    if (s_active == this)
        Activate();
}

void AppWindow::SetDefaultButton(QPushButton* button) {
    if (m_defaultButton)
        m_defaultButton->setDefault(false);
    m_defaultButton = button;
    if (button)
        button->setDefault(true);
}

void AppWindow::SetCancelButton(QPushButton* button) {
    m_cancelButton = button;
}

bool AppWindow::Try(const std::function<void()>& work) {
    try {
        work();
        return true;
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(Name(), error);
        return false;
    }
}

void AppWindow::SetFormMinSize(int width, int height) {
    m_minimum = {ToPixels(width), ToPixels(height)};
    KeepMinimum();
}

QSize AppWindow::MinimumFor(int width) const {
    QSize minimum = m_minimum;
    if (layout()) {
        minimum = minimum.expandedTo(layout()->totalMinimumSize());
        // Before it is shown, a window can have a smaller width than its layout allows.
        const int wide = std::max(width, minimum.width());
        if (layout()->hasHeightForWidth())
            minimum = minimum.expandedTo({0, layout()->totalHeightForWidth(wide)});
    }
    return minimum.boundedTo(RoomOnScreen(*screen()).size());
}

void AppWindow::KeepMinimum() {
    const bool fixed = layout() && layout()->sizeConstraint() != QLayout::SetDefaultConstraint;
    const QSize minimum = MinimumFor(width());
    if (fixed || minimum == minimumSize())
        return;
    const QSize before = size();
    setMinimumSize(minimum);
    // Controls may turn out to need more once they are visible.
    if (size() != before && isVisible() && !isMaximized())
        MoveInto(RoomOnScreen(*screen()), *this, pos());
    // The layout may have been calculated for the previous size.
    if (layout())
        layout()->update();
}

bool AppWindow::event(QEvent* event) {
    const bool handled = QWidget::event(event);
    if (event->type() == QEvent::WindowActivate)
        BecomeActive();
    else if (event->type() == QEvent::LayoutRequest)
        KeepMinimum();
    return handled;
}

void AppWindow::closeEvent(QCloseEvent* event) {
    // On some systems the close button is not among the events that `Wait` holds back.
    if (HeldInput::IsWaiting()) {
        HeldInput::Close(*this);
        event->ignore();
        return;
    }
    event->setAccepted(Unload());
}

void AppWindow::hideEvent(QHideEvent* event) {
    QWidget::hideEvent(event);
    const bool minimised = event->spontaneous();
    if (minimised)
        return;
    if (s_active == this)
        s_active = nullptr;
    if (m_modalLoop)
        m_modalLoop->quit();
}

void AppWindow::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    KeepMinimum();
    Resized();
}

void AppWindow::keyPressEvent(QKeyEvent* event) {
    QPushButton* button = nullptr;
    if (event->key() == Qt::Key_Enter || event->key() == Qt::Key_Return) {
        button = qobject_cast<QPushButton*>(focusWidget());
        if (!button)
            button = m_defaultButton;
    } else if (event->key() == Qt::Key_Escape) {
        button = m_cancelButton;
    }
    const bool alone = !(event->modifiers() & ~Qt::KeypadModifier);
    if (!button || !alone || !button->isEnabled() || button->isHidden()) {
        QWidget::keyPressEvent(event);
        return;
    }
    if (event->isAutoRepeat() || HeldInput::IsDropped(button, *event))
        return;
    const HeldInput::Handler handler(button, *event);
    button->click();
}
