#pragma once

#include "util/service.h"

#include <QString>
#include <QStringList>

#include <exception>

struct ErrorReport {
    /// Shows the error in the status bar instead of a message box.
    bool quiet = false;
    /// Advice that is appended to the text of the box.
    QString suffix;
};

/// Lets libraries without windows show messages and ask questions. The default is `SilentMessages`.
class Messages : public Service<Messages> {
public:
    enum class Icon { Information, Warning, Critical };

    static Messages& Default();

    /// Shows the text in the status bar and returns after `seconds`. "Готово" marks the program as
    /// idle.
    virtual void ShowStatus(const QString& text, double seconds = 0) = 0;
    /// Shows the text in the status bar for `seconds`, then "Готово". The program overrides it to
    /// return at once, so that it can be called while the user types.
    virtual void ShowNotice(const QString& text, double seconds);
    /// Shows a message box. An empty title stands for the program's name.
    virtual void ShowMessage(const QString& text, Icon icon, const QString& title = {}) = 0;
    /// Reports a failure; `place` names the operation that failed.
    virtual void ShowErrorMessage(const QString& place, const std::exception& error,
                                  const ErrorReport& report = {}) = 0;
    virtual bool AskYesNo(const QString& question, const QString& title = {}) = 0;
    /// Asks with "Нет" preselected, so that a stray Enter can't destroy many records.
    virtual bool AskDestructive(const QString& question, const QString& title = {}) {
        return AskYesNo(question, title);
    }
    /// Shows a button for each answer, the first of which Enter presses, and one to cancel. Returns
    /// the index of the answer, or -1 when the user cancels.
    virtual int AskWhich(const QString& /*question*/, const QStringList& /*answers*/) { return -1; }
};

/// Shows nothing and answers every question with No.
class SilentMessages : public Messages {
public:
    void ShowStatus(const QString&, double) override {}
    void ShowMessage(const QString&, Icon, const QString&) override {}
    void ShowErrorMessage(const QString&, const std::exception&, const ErrorReport&) override {}
    bool AskYesNo(const QString&, const QString&) override { return false; }
};
