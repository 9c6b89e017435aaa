/*
 * Keeps the message as UTF-8 bytes, so `what()` can return a pointer into them, and shows chart
 * field and template errors as mere warnings.
 */
#include "reports/model/reporterror.h"

#include "util/messages.h"

ReportError::ReportError(Cause cause, const QString& text, const QString& title)
    : m_cause(cause), m_what(text.toUtf8()), m_title(title) {}

void ReportError::Show() const {
    const bool isWarning = m_cause == Cause::ChartFields || m_cause == Cause::Template;
    Messages::Installed().ShowMessage(
        QString::fromUtf8(m_what), isWarning ? Messages::Icon::Warning : Messages::Icon::Critical,
        m_title);
}
