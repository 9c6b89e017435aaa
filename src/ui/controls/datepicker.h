#pragma once

#include <QAbstractSpinBox>
#include <QVariant>

/// An input for a date or a time. It can also be empty, and the arrows then enter the present date
/// and time.
///
/// What is typed is never corrected. Qt's own date box would turn 31.02 into 28.02 without a word.
/// A time typed alone keeps the day.
class DatePicker : public QAbstractSpinBox {
    Q_OBJECT
    Q_PROPERTY(QVariant Value READ Value WRITE SetValue USER true)

public:
    explicit DatePicker(QWidget* parent = nullptr);

    /// Returns a QDateTime in UTC, Null, or the typed text when that is no date.
    QVariant Value() const { return m_value; }
    /// Reads a text as a date. A text that is no date empties the box.
    void SetValue(const QVariant& value);
    /// Sets a value that nobody has chosen. A day that is typed over it does not keep its time.
    void SetDefault(const QVariant& value);

    /// Sets a date pattern of `Values::Format`. The default is a date without a time. If the
    /// pattern shows only a time, the box has arrows instead of a calendar. Parts that the pattern
    /// does not show are removed from the value. While the box has the focus, it shows the same
    /// parts as digits.
    void SetFormat(const QString& pattern);

    /// Changes the part of the date in which the caret is.
    void stepBy(int steps) override;
    QSize sizeHint() const override;

Q_SIGNALS:
    /// Emitted when the value has changed, by the user or by code.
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
    /// Returns false when the text is too short to contain that part.
    bool SelectPart(Part part);
    bool IsBeforeSeparator() const;
    void OpenCalendar();

    QAction* const m_calendarButton;
    QString m_pattern;
    Part m_first = Day;
    Part m_last = Year;
    QVariant m_value;
    QVariant m_default;
    QVariant m_present;  ///< The value before something was typed.
};
