/*
 * Turns messages and questions into calls of the box functions, and the pressed button into a
 * plain answer for the caller. Status texts take another way, through the function in
 * m_statusLine.
 */
#include "ui/boxes/boxmessages.h"

#include "ui/boxes/messagebox.h"

using namespace Qt::StringLiterals;

void BoxMessages::ShowStatus(const QString& text, double seconds) {
    // The function may be empty. Status texts are then dropped, whereas calling it would throw
    // std::bad_function_call.
    if (m_statusLine)
        m_statusLine(text, seconds);
}

void BoxMessages::ShowMessage(const QString& text, Icon icon, const QString& title) {
    QMessageBox::Icon shown = QMessageBox::Information;
    if (icon == Icon::Warning)
        shown = QMessageBox::Warning;
    else if (icon == Icon::Critical)
        shown = QMessageBox::Critical;
    MsgBox({.text = text, .title = title, .icon = shown});
}

void BoxMessages::ShowErrorMessage(const QString& place, const std::exception& error,
                                   const ErrorReport& report) {
    // For the place "X" the text begins with "Ошибка в X: ", without a place with "Ошибка: ".
    const QString where = place.isEmpty() ? QString() : u" в "_s + place;
    const QString text = u"Ошибка"_s + where + u": "_s + QString::fromUtf8(error.what());
    // A quiet report gives a notice instead of a box, and its suffix is left out.
    if (report.quiet)
        return ShowNotice(text, 2);
    const QString suffix = report.suffix.isEmpty() ? QString() : u' ' + report.suffix;
    MsgBox({.text = text + suffix, .icon = QMessageBox::Critical});
}

bool BoxMessages::AskYesNo(const QString& question, const QString& title) {
    return MsgBox({.text = question,
                   .title = title,
                   .icon = QMessageBox::Question,
                   .buttons = QMessageBox::Yes | QMessageBox::No}) == QMessageBox::Yes;
}

bool BoxMessages::AskDestructive(const QString& question, const QString& title) {
    // Unlike AskYesNo, this names No as the default button, so that a hasty Enter doesn't confirm.
    return MsgBox({.text = question,
                   .title = title,
                   .icon = QMessageBox::Question,
                   .buttons = QMessageBox::Yes | QMessageBox::No,
                   .defaultButton = QMessageBox::No}) == QMessageBox::Yes;
}

int BoxMessages::AskWhich(const QString& question, const QStringList& answers) {
    return MsgBoxOfAnswers(question, answers);
}
