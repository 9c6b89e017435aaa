#pragma once

#include "util/messages.h"

#include <functional>

/// Shows the messages and questions of lower libraries in message boxes. Status texts are passed to
/// the function that the constructor gets.
class BoxMessages : public Messages {
public:
    using StatusLine = std::function<void(const QString& text, double seconds)>;
    explicit BoxMessages(StatusLine statusLine) : m_statusLine(std::move(statusLine)) {}

    void ShowStatus(const QString& text, double seconds = 0) override;
    void ShowMessage(const QString& text, Icon icon, const QString& title = {}) override;
    void ShowErrorMessage(const QString& place, const std::exception& error,
                          const ErrorReport& report) override;
    bool AskYesNo(const QString& question, const QString& title = {}) override;
    bool AskDestructive(const QString& question, const QString& title = {}) override;
    int AskWhich(const QString& question, const QStringList& answers) override;

private:
    StatusLine m_statusLine;
};
