#include "ui/windows/application.h"

#include "ui/looks/icons.h"
#include "ui/looks/outlinedstyle.h"
#include "ui/windows/appwindow.h"
#include "ui/windows/busyinput.h"
#include "ui/windows/gesture.h"
#include "ui/windows/heldinput.h"
#include "ui/windows/keys.h"
#include "util/messages.h"
#include "util/product.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLibraryInfo>
#include <QLocale>
#include <QPointer>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QStyle>
#include <QTextDocumentFragment>
#include <QThread>
#include <QTranslator>

using namespace Qt::StringLiterals;

namespace {

bool IsInput(QEvent::Type type) {
    switch (type) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::Wheel:
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::Shortcut:
            return true;
        default:
            return false;
    }
}

/// Offers the key to the widgets that contain the pressed one, beginning with the window. Returns
/// true when one of them has handled it.
bool IsTakenOnTheWay(QWidget& pressed, QKeyEvent& event) {
    QList<QPointer<QWidget>> way;
    for (QWidget* widget = &pressed; widget;
         widget = widget->isWindow() ? nullptr : widget->parentWidget()) {
        if (dynamic_cast<KeyPreview*>(widget))
            way.prepend(widget);
    }
    const QPointer<QWidget> receiver = &pressed;
    for (const QPointer<QWidget>& holder : way) {
        if (holder && dynamic_cast<KeyPreview*>(holder.data())->PreviewKey(event))
            return true;
    }
    return !receiver;
}

/// Screen readers say the tip of a widget, and would say the marks of a rich text as well.
void DescribeByTip(QWidget& widget) {
    const QString tip = widget.toolTip();
    widget.setAccessibleDescription(
        Qt::mightBeRichText(tip) ? QTextDocumentFragment::fromHtml(tip).toPlainText() : QString());
}

/// Returns the name of an object for error messages, such as "frmMain.cmdOK".
QString PlaceOf(const QObject& object) {
    const QString name = object.objectName().isEmpty()
                             ? QString::fromLatin1(object.metaObject()->className())
                             : object.objectName();
    const auto* widget = qobject_cast<const QWidget*>(&object);
    const auto* window = widget ? qobject_cast<const AppWindow*>(widget->window()) : nullptr;
    return window && window != widget ? window->Name() + u'.' + name : name;
}

void Tell(const QString& place, const std::exception& error) {
    // Showing the message may cause the same error again, for instance during painting.
    static bool telling = false;
    if (telling || BusyInput::IsLooking())
        return;
    const QScopedValueRollback once(telling, true);
    Messages::Installed().ShowErrorMessage(place, error);
}

}  // namespace

Application::Application(int& argc, char** argv) : QApplication(argc, argv) {
    setApplicationName(ProductTitle);
    setQuitOnLastWindowClosed(false);
    QLocale::setDefault(QLocale(QLocale::Russian, QLocale::Russia));
    auto* texts = new QTranslator(this);
    if (texts->load(u"qtbase_ru"_s, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        installTranslator(texts);
    ChooseIconTheme();
    if (style()->name() == "fusion"_L1)
        setStyle(new OutlinedStyle);
    installEventFilter(this);
}

bool Application::notify(QObject* receiver, QEvent* event) {
    if (QThread::currentThread() != thread())
        return QApplication::notify(receiver, event);
    if (BusyInput::Holds(receiver, *event))
        return true;
    receiver = HeldInput::ReceiverOf(*event, receiver);
    const QPointer<QObject> guarded = receiver;
    if (event->type() == QEvent::ToolTipChange && receiver->isWidgetType())
        DescribeByTip(*static_cast<QWidget*>(receiver));
    try {
        if (!IsInput(event->type())) {
            const HeldInput::KeyInList key(receiver, *event);
            return QApplication::notify(receiver, event);
        }
        if (Gesture::BeganElsewhere(receiver, *event) || HeldInput::IsDropped(receiver, *event))
            return true;
        if (event->type() == QEvent::KeyPress && receiver->isWidgetType() &&
            IsTakenOnTheWay(*static_cast<QWidget*>(receiver), *static_cast<QKeyEvent*>(event)))
            return true;
        const HeldInput::Handler handler(receiver, *event);
        return QApplication::notify(receiver, event);
    } catch (const std::exception& error) {
        // Qt's widgets don't clean up after an exception, so each one leaks a few bytes.
        Tell(guarded ? PlaceOf(*guarded) : QString(), error);
        return true;
    }
}

/// On some desktops, Qt lets Enter press what Space presses: it would change a check box, and get
/// lost in a group box. An ignored key goes on to the window, which presses its default button.
bool Application::eventFilter(QObject* receiver, QEvent* event) {
    if (event->type() != QEvent::KeyPress || !IsEnter(*static_cast<QKeyEvent*>(event)))
        return false;
    const bool isSwitch = qobject_cast<QCheckBox*>(receiver) ||
                          qobject_cast<QRadioButton*>(receiver) ||
                          qobject_cast<QGroupBox*>(receiver);
    if (isSwitch)
        event->ignore();
    return isSwitch;
}

bool Application::event(QEvent* event) {
    if (event->type() == QEvent::ApplicationPaletteChange)
        ChooseIconTheme();
    return QApplication::event(event);
}
