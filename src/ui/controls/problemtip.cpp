#include "ui/controls/problemtip.h"

#include "ui/windows/busyinput.h"
#include "ui/windows/runlater.h"

#include <QApplication>
#include <QFocusEvent>

#include <algorithm>

using namespace Qt::StringLiterals;

ProblemTip::ProblemTip(QWidget& field, const QString& problem)
    : QLabel(field.window()), m_field(&field) {
    setObjectName(u"lblProblem"_s);
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::ToolTipBase);
    setForegroundRole(QPalette::ToolTipText);
    setFrameStyle(QFrame::Box | QFrame::Plain);
    setMargin(4);
    setWordWrap(true);
    setTextFormat(Qt::PlainText);
    setText(problem);
    // A click on the tip is meant for the row or box that it covers.
    setAttribute(Qt::WA_TransparentForMouseEvents);
    hide();
    // The caller may still move the focus to the field or scroll it into view.
    RunLater(this, [this] { Place(); });
}

void ProblemTip::Show(QWidget& field, const QString& problem) {
    Remove(*field.window());
    new ProblemTip(field, problem);
    // What was typed ahead was meant for the next field or record.
    BusyInput::DropKeys();
    QApplication::beep();
}

void ProblemTip::Remove(const QWidget& window) {
    qDeleteAll(window.findChildren<QLabel*>(u"lblProblem"_s));
}

void ProblemTip::Place() {
    if (!m_field || !m_field->isVisible())
        return deleteLater();
    m_field->installEventFilter(this);
    // A cell's box passes the keyboard on to the control inside it.
    if (m_field->focusProxy())
        m_field->focusProxy()->installEventFilter(this);

    const QRect room = parentWidget()->rect();
    const int width = std::min({fontMetrics().horizontalAdvance(text()) + 16, 360, room.width()});
    resize(width, heightForWidth(width));
    const QPoint corner = m_field->mapTo(parentWidget(), QPoint());
    const int below = corner.y() + m_field->height() + 2;
    // An open list would cover the tip, so the tip stands on the other side of the field.
    const QWidget* list = QApplication::activePopupWidget();
    const bool isBelow =
        list ? list->y() < m_field->mapToGlobal(QPoint()).y() : below + height() <= room.height();
    move(std::clamp(corner.x(), 0, room.width() - width),
         isBelow ? below : corner.y() - height() - 2);
    show();
    raise();
}

bool ProblemTip::eventFilter(QObject*, QEvent* event) {
    const QEvent::Type type = event->type();
    const auto goesElsewhere = [&] {
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        // The tip stays while the user looks something up in another window or in the field's list.
        return reason != Qt::ActiveWindowFocusReason && reason != Qt::PopupFocusReason;
    };
    if (type == QEvent::KeyPress)
        RunLater(this, [this] { FollowTyping(); });
    else if (type == QEvent::Hide || type == QEvent::Move ||
             (type == QEvent::FocusOut && goesElsewhere()))
        Leave();
    return false;
}

/// The key may have opened the list from which the right value is to be chosen.
void ProblemTip::FollowTyping() {
    if (QApplication::activePopupWidget())
        Place();
    else
        Leave();
}

void ProblemTip::Leave() {
    hide();
    deleteLater();
}
