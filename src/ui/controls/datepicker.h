#pragma once

#include <QAbstractSpinBox>
#include <QVariant>

/// A date, a time, or none: then the box is empty, and a click into it enters the present moment.
///
/// What is typed is never corrected. Qt's own date box would turn 31.02 into 28.02 without a word.
class DatePicker : public QAbstractSpinBox {
    Q_OBJECT
    Q_PROPERTY(QVariant Value READ Value WRITE SetValue USER true)

public:
    explicit DatePicker(QWidget* parent = nullptr);

    /// Returns a QDateTime in UTC, Null, or the typed text when that is no date.
    QVariant Value() const { return m_value; }
    /// A text is read as a date; what is none empties the box.
    void SetValue(const QVariant& value);

    /// A date pattern of `Values::Format`; nothing is a date without its time. A time alone has
    /// arrows in place of the calendar. What the pattern doesn't show is no part of the value.
    /// While the box has the focus, it shows the same parts in digits.
    void SetFormat(const QString& pattern);

    /// Steps the part in which the caret stands.
    void stepBy(int steps) override;
    QSize sizeHint() const override;

Q_SIGNALS:
    /// Another value, by the user or by code.
    void Changed();

protected:
    StepEnabled stepEnabled() const override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    enum Part { Day, Month, Year, Hour, Minute, Second };

    bool HasDate() const { return m_first == Day; }
    bool HoldsDate() const;
    QString TypingPattern() const;
    QDateTime ShownPartsOf(const QDateTime& moment) const;
    QVariant Read(const QString& text) const;
    void Take(const QVariant& value);
    void ShowValue();

    Part PartAtCaret() const;
    /// Returns false when the text does not reach that part.
    bool SelectPart(Part part);
    void GoToNextPart();
    void OpenCalendar();

    QAction* const m_calendarButton;
    QString m_pattern;
    Part m_first = Day;
    Part m_last = Year;
    QVariant m_value;
};
