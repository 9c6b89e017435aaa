#pragma once

#include <QDateTimeEdit>
#include <QVariant>

/// A date, a time, or none: then the box is empty, and a click into it enters the present moment.
class DatePicker : public QDateTimeEdit {
    Q_OBJECT
    Q_PROPERTY(QVariant Value READ Value WRITE SetValue USER true)

public:
    explicit DatePicker(QWidget* parent = nullptr);

    /// A QDateTime in UTC, or Null.
    QVariant Value() const;
    /// A text is read as a date; what is none empties the box.
    void SetValue(const QVariant& value);

    /// A date pattern of `Values::Format`; nothing is a date without its time. A time alone has
    /// arrows in place of the calendar. What the pattern doesn't show is no part of the value.
    void SetFormat(const QString& pattern);

Q_SIGNALS:
    /// Another value, by the user or by code.
    void Changed();

protected:
    /// Tab leaves the box. Typing and the arrow keys go from day to month and year.
    bool focusNextPrevChild(bool next) override { return QWidget::focusNextPrevChild(next); }
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void SetEmpty(bool empty);
    void EnterShownDate();
    void OpenCalendar();
    void TellChange();

    /// Hides the date that Qt's box always has.
    QWidget* m_cover;
    QVariant m_told;
};
