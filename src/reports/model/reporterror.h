#pragma once

#include <QString>

#include <exception>

/// Something in a report's definition that the user must put right.
class ReportError : public std::exception {
public:
    /// Tells the designer which control gets the focus.
    enum class Cause { Title, Source, Fields, ChartFields, Filters, Template };

    ReportError(Cause cause, const QString& text, const QString& title = {});

    Cause GetCause() const { return m_cause; }
    const char* what() const noexcept override { return m_what.constData(); }
    /// Shows the text in a message box.
    void Show() const;

private:
    Cause m_cause;
    QByteArray m_what;
    QString m_title;
};
