#pragma once

#include <QString>

#include <exception>

struct ErrorReport {
    /// In the status line instead of a box, which the user would have to close.
    bool quiet = false;
    /// What may help, behind the text of the box.
    QString suffix;
};

/// What the rooms without a window tell and ask the user. The program installs its own when it
/// starts, tests install theirs; until then nothing is shown and every question is answered No.
class Messages {
public:
    enum class Icon { Information, Warning, Critical };

    Messages() = default;
    virtual ~Messages();
    Q_DISABLE_COPY_MOVE(Messages)

    static Messages& Installed();
    /// Nothing installs the silent one again. Gives back the one that was installed.
    static Messages* Install(Messages* messages);

    /// Comes back when the text has stood for the seconds. "Готово" marks the program idle.
    virtual void ShowStatus(const QString& text, double seconds = 0);
    /// For events that must not wait, such as typing: comes back at once where there is a window,
    /// and the text gives way to "Готово" by itself.
    virtual void ShowNotice(const QString& text, double seconds);
    /// An empty title stands for the program's.
    virtual void ShowMessage(const QString& text, Icon icon, const QString& title = {});
    /// The common report of a failure; `place` names the operation that failed.
    virtual void ShowErrorMessage(const QString& place, const std::exception& error,
                                  const ErrorReport& report = {});
    virtual bool AskYesNo(const QString& question, const QString& title = {});
};
