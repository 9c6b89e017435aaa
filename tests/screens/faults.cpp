/*
 * Measures a live window against its screen, and its controls against each other and against their
 * texts, and describes each mismatch in a line. FaultsOf checks the window's place first, then
 * walks down the widget tree with CheckInside, which asks NeededSize and CheckName about each
 * visible child and calls itself for it. As hidden controls are skipped, the walk is repeated for
 * each tab of a visible tab bar. The checks append to one shared list. Geometry is read as it
 * stands, so the window must be shown and laid out before.
 */
#include "screens/faults.h"

#include "grid/boxes/mybox.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/appwindow.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QAbstractSpinBox>
#include <QAccessible>
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QSplitter>
#include <QStyleOptionComboBox>
#include <QTabBar>
#include <QTableView>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

/// The title bar of common desktops, in logical pixels. Without a screen there is none.
constexpr int titleBar = 32;

// A label goes by its text instead of its object name, a button by both: a QPushButton cmdOK that
// says OK becomes QPushButton cmdOK"OK". Texts end after 40 characters.
QString NameOf(const QWidget& widget) {
    const QString type = QString::fromLatin1(widget.metaObject()->className());
    QString text = widget.objectName();
    if (const auto* label = qobject_cast<const QLabel*>(&widget))
        text = label->text().left(40);
    else if (const auto* button = qobject_cast<const QAbstractButton*>(&widget); button)
        text += u'"' + button->text().left(40) + u'"';
    return type + u' ' + text;
}

QString SizeOf(QSize size) {
    return u"%1x%2"_s.arg(size.width()).arg(size.height());
}

/// Returns the size that a control needs for its texts; an empty one when it has none.
QSize NeededSize(const QWidget& widget) {
    const QFontMetrics metrics(widget.font());
    if (const auto* label = qobject_cast<const QLabel*>(&widget)) {
        // A default QSize is -1 by -1, so CheckInside can't find it larger than any place.
        if (label->text().isEmpty())
            return {};
        // Where the height depends on the width, as with wrapped text, the present width is taken
        // as given and 0 switches the check of the width off. Other labels need one line of their
        // font.
        return label->hasHeightForWidth() ? QSize(0, label->heightForWidth(label->width()))
                                          : QSize(label->sizeHint().width(), metrics.height());
    }
    // These are QAbstractButtons too, so they must be caught before the branch for buttons, which
    // would measure the text without the indicator beside it.
    if (qobject_cast<const QCheckBox*>(&widget) || qobject_cast<const QRadioButton*>(&widget))
        return widget.sizeHint();
    const auto* tool = qobject_cast<const QToolButton*>(&widget);
    const bool isPicture = tool && tool->toolButtonStyle() == Qt::ToolButtonIconOnly;
    // A tool button that shows only its icon doesn't draw its text, but one without an icon falls
    // back to it. TextShowMnemonic leaves the & of a shortcut out of the measure.
    if (const auto* button = qobject_cast<const QAbstractButton*>(&widget);
        button && !button->text().isEmpty() && (!isPicture || button->icon().isNull()))
        return metrics.size(Qt::TextShowMnemonic, button->text());
    if (const auto* group = qobject_cast<const QGroupBox*>(&widget))
        return metrics.size(Qt::TextShowMnemonic, group->title());
    if (const auto* box = qobject_cast<const QComboBox*>(&widget)) {
        QStyleOptionComboBox option;
        option.initFrom(box);
        option.editable = box->isEditable();
        // What the style takes for the frame is the height of the box less that of its field. With
        // a font of 16, a box of 24 and a field of 18 the need is 16 + 24 - 18 = 22, which fits; a
        // field of 14 makes it 26, a fault.
        const QRect field = box->style()->subControlRect(QStyle::CC_ComboBox, &option,
                                                         QStyle::SC_ComboBoxEditField, box);
        return {0, metrics.height() + box->height() - field.height()};
    }
    if (const auto* box = qobject_cast<const QLineEdit*>(&widget)) {
        // What a record holds may be longer than its box.
        const bool isFixed = box->isReadOnly() && !qobject_cast<MyBox*>(widget.parentWidget());
        return {isFixed ? metrics.horizontalAdvance(box->text()) : 0, metrics.height()};
    }
    return {};
}

// The widget must have a parent, which the message names. CheckInside passes only children.
void CheckName(const QWidget& widget, QStringList& faults) {
    if (const auto* grid = qobject_cast<const GridControl*>(&widget);
        grid && grid->focusProxy()->accessibleName().isEmpty())
        faults += NameOf(widget) + u" has no name"_s;
    const bool isUsed =
        widget.focusPolicy() != Qt::NoFocus || qobject_cast<const QAbstractButton*>(&widget);
    // A widget with a focus proxy hands its focus on, so the proxy needs the name instead; a grid,
    // whose proxy was asked above, leaves here. Names with qt_ belong to parts that Qt creates
    // inside its own widgets.
    if (!isUsed || widget.focusProxy() || widget.objectName().startsWith(u"qt_"))
        return;
    QAccessibleInterface* reader =
        QAccessible::queryAccessibleInterface(const_cast<QWidget*>(&widget));
    // The name of a list is its chosen item, which doesn't tell what it is for.
    const QString name = qobject_cast<const QComboBox*>(&widget) ? widget.accessibleName()
                         : reader ? reader->text(QAccessible::Name).trimmed()
                                  : QString();
    const bool hasLabel = reader && !reader->relations(QAccessible::Label).isEmpty();
    // A label tied to the control is enough. Otherwise one character or three dots say too little:
    // a button "+" is a fault, "OK" is not.
    if (!hasLabel && (name.size() < 2 || name == u"..."))
        faults += NameOf(widget) + u" in "_s + NameOf(*widget.parentWidget()) + u" has no name"_s;
}

/// These arrange their parts themselves.
bool IsOneControl(const QWidget& widget) {
    return qobject_cast<const GridControl*>(&widget) || qobject_cast<const QComboBox*>(&widget) ||
           qobject_cast<const QAbstractSpinBox*>(&widget) ||
           qobject_cast<const QAbstractScrollArea*>(&widget) ||
           qobject_cast<const QLineEdit*>(&widget) || qobject_cast<const QTabBar*>(&widget);
}

void CheckInside(QWidget& parent, QStringList& faults) {
    // Must come before IsOneControl, which is true for a scroll area as well. The walk goes on in
    // the content at its full size, so what is merely scrolled out of view isn't reported as cut.
    if (const auto* area = qobject_cast<QScrollArea*>(&parent); area && area->widget()) {
        // A record form puts its columns side by side; the inputs of a dialog stand below each
        // other.
        if (area->widgetResizable() && area->horizontalScrollBar()->maximum() > 0)
            faults += NameOf(parent) + u" must be scrolled sideways"_s;
        return CheckInside(*area->widget(), faults);
    }
    if (IsOneControl(parent))
        return;
    QWidgetList shown;
    // Pages behind other tabs aren't visible and drop out here. A splitter handle may reach over
    // its neighbours to be easier to grip, which is no overlap.
    for (QObject* child : parent.children()) {
        auto* widget = qobject_cast<QWidget*>(child);
        if (widget && !widget->isWindow() && widget->isVisible() &&
            !qobject_cast<QSplitterHandle*>(widget))
            shown += widget;
    }
    for (QWidget* widget : shown) {
        const QRect place = widget->geometry();
        if (!parent.rect().contains(place))
            faults += NameOf(*widget) + u" is cut by "_s + NameOf(parent);
        // Stopping at the widget itself compares each pair once: for A, B, C these are B-A, C-A
        // and C-B. Neighbours that touch don't intersect: a box at 0 with width 10 ends at 9.
        for (const QWidget* other : shown) {
            if (other == widget)
                break;
            if (place.intersects(other->geometry()))
                faults += NameOf(*widget) + u" overlaps "_s + NameOf(*other);
        }
        // Qt makes the pages of the preview itself, and gives them no name.
        if (widget->inherits("QPrintPreviewWidget"))
            continue;
        const QSize needed = NeededSize(*widget);
        if (needed.width() > place.width() || needed.height() > place.height())
            faults += NameOf(*widget) + u" has "_s + SizeOf(place.size()) + u", its text needs "_s +
                      SizeOf(needed);
        // Only the direct parent of a table reports it; a deeper search would repeat the fault for
        // each container around it.
        const auto* rows = widget->findChild<const QTableView*>({}, Qt::FindDirectChildrenOnly);
        if (rows && rows->model()->rowCount() > 0 &&
            rows->viewport()->height() < rows->rowHeight(0))
            faults += NameOf(*widget) + u" has no room for a row"_s;
        CheckName(*widget, faults);
        CheckInside(*widget, faults);
    }
}

void CheckPlace(const AppWindow& window, QStringList& faults) {
    const bool hasFrame = !(window.windowFlags() & Qt::FramelessWindowHint);
    const QRect space = window.screen()->availableGeometry();
    // pos() includes the frame but size() doesn't, so the title bar is added to the height. A
    // framed window of 800x600 at 100,50 takes 800x632 and ends at 682, too low for a space that
    // ends at 680.
    const QRect place(window.pos(), window.size() + QSize(0, hasFrame ? titleBar : 0));
    if (!window.isMaximized() && !space.contains(place))
        faults += u"stands at %1,%2 with %3 on a screen of %4"_s.arg(place.x()).arg(place.y()).arg(
            SizeOf(place.size()), SizeOf(space.size()));
}

}  // namespace

QStringList FaultsOf(AppWindow& window) {
    QStringList faults;
    CheckPlace(window, faults);
    CheckInside(window, faults);
    for (QTabBar* tabs : window.findChildren<QTabBar*>()) {
        for (int tab = 0; tab < tabs->count() && tabs->isVisible(); ++tab) {
            tabs->setCurrentIndex(tab);
            // The page just shown gets its layout through posted events. Without sending them the
            // walk would read old geometry.
            QCoreApplication::sendPostedEvents();
            CheckInside(window, faults);
        }
    }
    // Each walk finds the faults outside the tabs again.
    faults.removeDuplicates();
    const QString name = window.Name() + u": "_s;
    for (QString& fault : faults)
        fault.prepend(name);
    return faults;
}
