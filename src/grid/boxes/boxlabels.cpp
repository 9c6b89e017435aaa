#include "grid/boxes/boxlabels.h"

#include "db/records/confidential.h"

#include <QMouseEvent>

#include <utility>

using namespace Qt::StringLiterals;

BoxCaption::BoxCaption(const QString& caption, const QString& tip)
    : m_caption(caption), m_tip(tip) {
    setObjectName(u"lblCaption"_s);
    setTextFormat(Qt::PlainText);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    FitText();
}

void BoxCaption::SetWraps(bool wraps) {
    setWordWrap(wraps);
    FitText();
}

void BoxCaption::FitText() {
    const QString shown =
        wordWrap() ? m_caption : fontMetrics().elidedText(m_caption, Qt::ElideRight, width());
    const bool isCut = shown != m_caption;
    // The label of a control takes "&" for the mark of its key.
    setText(QString(shown).replace(u'&', u"&&"_s));
    setToolTip(isCut ? (m_caption + u'\n' + m_tip).trimmed() : m_tip);
}

void BoxCaption::resizeEvent(QResizeEvent*) {
    FitText();
}

void BoxCaption::mouseDoubleClickEvent(QMouseEvent*) {
    m_isSecondClick = true;
}

void BoxCaption::mouseReleaseEvent(QMouseEvent* event) {
    if (std::exchange(m_isSecondClick, false))
        return;
    if (event->button() == Qt::LeftButton && rect().contains(event->pos()))
        Q_EMIT Clicked();
}

SecretCover::SecretCover(QWidget& control) : QLabel(maskedValue, &control) {
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Base);
    setIndent(3);
    setAttribute(Qt::WA_NoMousePropagation);
    // The first click uncovers the value and changes nothing.
    setFocusPolicy(Qt::ClickFocus);
    setFocusProxy(&control);
    control.installEventFilter(this);
}

bool SecretCover::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Resize) {
        setGeometry(parentWidget()->rect().adjusted(2, 2, -2, -2));
        raise();
    } else if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) {
        setVisible(event->type() == QEvent::FocusOut);
    }
    return false;
}
