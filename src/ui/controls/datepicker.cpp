#include "ui/controls/datepicker.h"

#include "util/values/adotype.h"
#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values/value.h"

#include <QCalendarWidget>
#include <QLineEdit>
#include <QMouseEvent>
#include <QStyleOptionComboBox>
#include <QWheelEvent>

using namespace Qt::StringLiterals;

namespace {

/// The pattern in Qt's letters, where "m" is the minute and "M" the month.
QString DisplayFormat(const QString& pattern) {
    QString format;
    QChar before;
    for (qsizetype at = 0; at < pattern.size();) {
        const QChar letter = pattern[at].toLower();
        qsizetype end = at;
        while (end < pattern.size() && pattern[end].toLower() == letter)
            ++end;
        const bool isMinute = letter == u'n' || (letter == u'm' && before == u'h');
        const QChar shown = isMinute         ? u'm'
                            : letter == u'm' ? u'M'
                            : letter == u'h' ? u'H'
                                             : letter;
        format += QString(end - at, shown);
        if (letter.isLetter())
            before = letter;
        at = end;
    }
    return format;
}

}  // namespace

DatePicker::DatePicker(QWidget* parent)
    : QDateTimeEdit(parent), m_cover(new QWidget(lineEdit())), m_told(Values::Null()) {
    setTimeSpec(Qt::UTC);
    setLocale(QLocale(QLocale::Russian, QLocale::Russia));
    setFocusPolicy(Qt::StrongFocus);
    m_cover->setAutoFillBackground(true);
    m_cover->setBackgroundRole(QPalette::Base);
    m_cover->setCursor(Qt::IBeamCursor);
    m_cover->installEventFilter(this);
    lineEdit()->installEventFilter(this);
    SetFormat({});
    SetEmpty(true);
    connect(this, &QDateTimeEdit::dateTimeChanged, this, &DatePicker::TellChange);
}

QVariant DatePicker::Value() const {
    if (!m_cover->isHidden())
        return Values::Null();
    const bool hasDate = displayedSections() & DateSections_Mask;
    const bool hasTime = displayedSections() & TimeSections_Mask;
    return QDateTime(hasDate ? date() : QDate(1899, 12, 30), hasTime ? time() : QTime(0, 0),
                     Qt::UTC);
}

void DatePicker::SetValue(const QVariant& value) {
    const std::optional<QVariant> date = Values::Convert(value, Ado::Date);
    if (date && Values::HasValue(*date)) {
        m_cover->hide();
        setDateTime(date->toDateTime());
    } else {
        SetEmpty(true);
    }
    TellChange();
}

void DatePicker::SetFormat(const QString& pattern) {
    setDisplayFormat(DisplayFormat(pattern.isEmpty() ? u"dd.mm.yyyy"_s : pattern));
    // A pattern without a date has narrowed the range to one day.
    setDateTimeRange(Values::MakeDate(100, 1, 1), Values::MakeDate(9999, 12, 31, 23, 59, 59));
    setCalendarPopup(displayedSections() & DateSections_Mask);
}

void DatePicker::SetEmpty(bool empty) {
    m_cover->setVisible(empty);
    setAccessibleDescription(empty ? u"Не задано"_s : QString());
    if (!empty)
        return;
    // What is entered next begins at the present moment, not at the date of another record.
    const QSignalBlocker silent(this);
    setDateTime(Values::Now());
}

void DatePicker::EnterShownDate() {
    SetEmpty(false);
    TellChange();
}

void DatePicker::TellChange() {
    const QVariant value = Value();
    if (value == m_told)
        return;
    m_told = value;
    Q_EMIT Changed();
}

void DatePicker::OpenCalendar() {
    QStyleOptionComboBox option;
    option.initFrom(this);
    const QPointF arrow =
        style()
            ->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxArrow, this)
            .center();
    QMouseEvent press(QEvent::MouseButtonPress, arrow, mapToGlobal(arrow), Qt::LeftButton,
                      Qt::LeftButton, Qt::NoModifier);
    mousePressEvent(&press);
}

void DatePicker::keyPressEvent(QKeyEvent* event) {
    const bool opens = event->key() == Qt::Key_F4 ||
                       (event->key() == Qt::Key_Down && event->modifiers() == Qt::AltModifier);
    if (opens && calendarPopup()) {
        OpenCalendar();
        return;
    }
    if (event->key() == Qt::Key_Delete && !isReadOnly()) {
        SetEmpty(true);
        TellChange();
        return;
    }
    const bool enters = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down ||
                        (!event->text().isEmpty() && event->text().at(0).isDigit());
    if (enters && !isReadOnly())
        SetEmpty(false);
    QDateTimeEdit::keyPressEvent(event);
    TellChange();
}

void DatePicker::mousePressEvent(QMouseEvent* event) {
    // The day that the calendar shows as chosen can be confirmed too.
    if (calendarPopup()) {
        for (const auto chosen : {&QCalendarWidget::clicked, &QCalendarWidget::activated})
            connect(calendarWidget(), chosen, this, &DatePicker::EnterShownDate,
                    Qt::UniqueConnection);
    }
    QDateTimeEdit::mousePressEvent(event);
}

void DatePicker::wheelEvent(QWheelEvent* event) {
    // Scrolling a form must not change the values that pass under the mouse.
    if (hasFocus() && m_cover->isHidden())
        QDateTimeEdit::wheelEvent(event);
    else
        event->ignore();
}

bool DatePicker::eventFilter(QObject* watched, QEvent* event) {
    if (watched == lineEdit() && event->type() == QEvent::Resize) {
        m_cover->resize(lineEdit()->size());
    } else if (watched == m_cover && event->type() == QEvent::MouseButtonPress &&
               static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton && !isReadOnly()) {
        setFocus(Qt::MouseFocusReason);
        EnterShownDate();
        return true;
    }
    return QDateTimeEdit::eventFilter(watched, event);
}
