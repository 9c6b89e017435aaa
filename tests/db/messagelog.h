#pragma once

#include "util/messages.h"

#include <QStringList>

/// What the user was told.
struct MessageLog : SilentMessages {
    MessageLog() { Install(this); }

    void ShowStatus(const QString& text, double) override { statuses += text; }
    void ShowMessage(const QString& text, Icon, const QString&) override { boxes += text; }
    void ShowErrorMessage(const QString& place, const std::exception& error,
                          const ErrorReport&) override {
        errors += place + u'|' + QString::fromUtf8(error.what());
    }

    bool AskYesNo(const QString& question, const QString&) override {
        questions += question;
        return answer;
    }

    bool answer = false;
    QStringList questions;
    QStringList statuses;
    QStringList boxes;
    QStringList errors;
};
