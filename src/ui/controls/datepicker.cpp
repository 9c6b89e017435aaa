#include "ui/controls/datepicker.h"

#include "ui/looks/icons.h"
#include "util/values/adotype.h"
#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values/format.h"
#include "util/values/typedtext.h"
#include "util/values/value.h"

#include <QCalendarWidget>
#include <QLineEdit>
#include <QMenu>
#include <QMouseEvent>
#include <QRegularExpression>
#include <QWheelEvent>
#include <QWidgetAction>

using namespace Qt::StringLiterals;

namespace {

/// The parts in the order of `DatePicker::Part`.
constexpr struct {
    QStringView pattern;
    QChar separatorBehind;
} parts[] = {{u"dd", u'.'}, {u"mm", u'.'}, {u"yyyy", u' '},
             {u"hh", u':'}, {u"nn", u':'}, {u"ss", u' '}};

QList<QRegularExpressionMatch> NumbersIn(const QString& text) {
    static const QRegularExpression number(u"[0-9]+"_s);
    QList<QRegularExpressionMatch> numbers;
    for (const QRegularExpressionMatch& each : number.globalMatch(text))
        numbers += each;
    return numbers;
}

}  // namespace

DatePicker::DatePicker(QWidget* parent)
    : QAbstractSpinBox(parent),
      m_calendarButton(lineEdit()->addAction(GetIcon(u"Calendar"_s), QLineEdit::TrailingPosition)),
      m_value(Values::Null()) {
    setFocusPolicy(Qt::StrongFocus);
    m_calendarButton->setToolTip(u"Календарь (F4)"_s);
    connect(m_calendarButton, &QAction::triggered, this, &DatePicker::OpenCalendar);
    connect(lineEdit(), &QLineEdit::textEdited, this,
            [this](const QString& text) { Take(Read(text)); });
    lineEdit()->installEventFilter(this);
    SetFormat({});
}

void DatePicker::SetValue(const QVariant& value) {
    const std::optional<QVariant> date = Values::Convert(value, Ado::Date);
    const bool isDate = date && Values::HasValue(*date);
    if (!isDate)
        lineEdit()->setText({});
    Take(isDate ? ShownPartsOf(date->toDateTime()) : Values::Null());
    ShowValue();
}

void DatePicker::SetDefault(const QVariant& value) {
    SetValue(value);
    m_default = m_value;
    ShowValue();
}

void DatePicker::SetFormat(const QString& pattern) {
    m_pattern = pattern.isEmpty() ? u"dd.mm.yyyy"_s : pattern;
    const auto has = [&](QChar letter) { return m_pattern.contains(letter, Qt::CaseInsensitive); };
    const bool hasTime = has(u'h') || has(u'n');
    m_first = hasTime && !has(u'd') && !has(u'y') ? Hour : Day;
    m_last = has(u's') ? Second : hasTime ? Minute : Year;
    setButtonSymbols(HasDate() ? NoButtons : UpDownArrows);
    m_calendarButton->setVisible(HasDate());
    SetValue(m_value);
    updateGeometry();
}

bool DatePicker::HoldsDate() const {
    return m_value.typeId() == QMetaType::QDateTime;
}

QString DatePicker::TypingPattern() const {
    QString pattern;
    for (int part = m_first; part <= m_last; ++part)
        pattern.append(parts[part].pattern).append(parts[part].separatorBehind);
    return pattern.chopped(1);
}

QDateTime DatePicker::ShownPartsOf(const QDateTime& moment) const {
    return {HasDate() ? moment.date() : QDate(1899, 12, 30),
            m_last > Year ? moment.time() : QTime(0, 0), Qt::UTC};
}

QVariant DatePicker::Read(const QString& text) const {
    const Values::TypedValue typed =
        Values::ReadTyped(text, {.type = Ado::Date, .format = m_pattern}, m_present);
    const QVariant& value = typed.value;
    const bool isWhole = typed.problem.isEmpty() &&
                         (Values::IsNull(value) || ShownPartsOf(value.toDateTime()) == value);
    return isWhole ? value : text.trimmed();
}

void DatePicker::Take(const QVariant& value) {
    if (std::exchange(m_value, value) != value)
        Q_EMIT Changed();
}

void DatePicker::ShowValue() {
    if (m_value.typeId() != QMetaType::QString)
        m_present = m_value;
    if (!HoldsDate())
        return;
    if (m_value == m_default)
        m_present = QDateTime(m_value.toDateTime().date(), QTime(0, 0), Qt::UTC);
    const QString shown = Values::Format(m_value, hasFocus() ? TypingPattern() : m_pattern);
    if (shown != text())
        lineEdit()->setText(shown);
}

QSize DatePicker::sizeHint() const {
    const QString longest = Values::Format(Values::MakeDate(2000, 9, 24, 20), m_pattern);
    const QSize frame = QAbstractSpinBox::sizeHint();
    return {frame.width() + fontMetrics().horizontalAdvance(longest) + frame.height(),
            frame.height()};
}

DatePicker::Part DatePicker::PartAtCaret() const {
    const QLineEdit& line = *lineEdit();
    const int caret = line.hasSelectedText() ? line.selectionStart() : line.cursorPosition();
    const auto before = std::ranges::count_if(
        NumbersIn(text()), [&](const auto& number) { return number.capturedEnd() < caret; });
    return Part(std::min<qsizetype>(m_first + before, m_last));
}

bool DatePicker::SelectPart(Part part) {
    const QRegularExpressionMatch number = NumbersIn(text()).value(part - m_first);
    if (number.hasMatch())
        lineEdit()->setSelection(int(number.capturedStart()), int(number.capturedLength()));
    return number.hasMatch();
}

bool DatePicker::IsBeforeSeparator() const {
    const QLineEdit& line = *lineEdit();
    const int end = line.hasSelectedText() ? line.selectionEnd() : line.cursorPosition();
    return end < text().size() && !text()[end].isDigit();
}

QAbstractSpinBox::StepEnabled DatePicker::stepEnabled() const {
    return isReadOnly() ? StepNone : StepUpEnabled | StepDownEnabled;
}

void DatePicker::stepBy(int steps) {
    const Part part = PartAtCaret();
    const QDateTime from = m_value.toDateTime();
    constexpr int seconds[] = {86'400, 0, 0, 3'600, 60, 1};
    if (Values::IsNull(m_value))
        SetValue(Values::Now());
    else if (HoldsDate() && (part == Month || part == Year))
        SetValue(from.addMonths(part == Year ? 12 * steps : steps));
    else if (HoldsDate())
        SetValue(from.addSecs(qint64(seconds[part]) * steps));
    SelectPart(part);
}

void DatePicker::OpenCalendar() {
    if (isReadOnly())
        return;
    setFocus();
    auto* popup = new QMenu(this);
    popup->setAttribute(Qt::WA_DeleteOnClose);
    popup->setContentsMargins(2, 2, 2, 2);
    auto* calendar = new QCalendarWidget;
    calendar->setLocale(QLocale(QLocale::Russian, QLocale::Russia));
    calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    const QDateTime shown = HoldsDate() ? m_value.toDateTime() : Values::Now();
    calendar->setSelectedDate(shown.date());
    for (const auto chosen : {&QCalendarWidget::clicked, &QCalendarWidget::activated}) {
        connect(calendar, chosen, this, [this, popup, shown](QDate day) {
            popup->close();
            SetValue(QDateTime(day, shown.time(), Qt::UTC));
            selectAll();
        });
    }
    auto* holder = new QWidgetAction(popup);
    holder->setDefaultWidget(calendar);
    popup->addAction(holder);
    popup->popup(mapToGlobal(rect().bottomLeft()));
    calendar->setFocus();
}

void DatePicker::keyPressEvent(QKeyEvent* event) {
    const bool opens = event->key() == Qt::Key_F4 ||
                       (event->key() == Qt::Key_Down && event->modifiers() == Qt::AltModifier);
    if (opens && HasDate())
        return OpenCalendar();
    if (isReadOnly())
        return QAbstractSpinBox::keyPressEvent(event);
    if (event->key() == Qt::Key_Delete)
        return SetValue(Values::Null());
    // In a whole date its separators need not be typed again: the next part is selected.
    const QChar typed = event->text().isEmpty() ? QChar() : event->text().at(0);
    const Part part = PartAtCaret();
    if (u".,/-: "_s.contains(typed) && IsBeforeSeparator()) {
        SelectPart(Part(part + 1));
        return;
    }
    QAbstractSpinBox::keyPressEvent(event);
    const auto number = NumbersIn(text()).value(part - m_first);
    if (typed.isDigit() && IsBeforeSeparator() &&
        number.capturedEnd() == lineEdit()->cursorPosition() &&
        number.capturedLength() == parts[part].pattern.size())
        SelectPart(Part(part + 1));
}

void DatePicker::wheelEvent(QWheelEvent* event) {
    // Whoever scrolls the window must not change the value of the box under the mouse.
    event->ignore();
}

void DatePicker::focusInEvent(QFocusEvent* event) {
    QAbstractSpinBox::focusInEvent(event);
    if (event->reason() == Qt::ActiveWindowFocusReason && lineEdit()->isModified())
        return;
    ShowValue();
    selectAll();
}

void DatePicker::focusOutEvent(QFocusEvent* event) {
    QAbstractSpinBox::focusOutEvent(event);
    // When the user comes back from another window, he can go on typing where he stopped.
    if (event->reason() != Qt::ActiveWindowFocusReason)
        ShowValue();
}

/// A click selects the part under the mouse, or the whole date if it is behind the text.
bool DatePicker::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::MouseButtonRelease && !isReadOnly() &&
        static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton &&
        !lineEdit()->hasSelectedText()) {
        if (lineEdit()->cursorPosition() == text().size())
            selectAll();
        else
            SelectPart(PartAtCaret());
    }
    return QAbstractSpinBox::eventFilter(watched, event);
}
