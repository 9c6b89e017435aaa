/*
 * Asks for a new password in two masked boxes. `Ask` opens the window modally; `Check` hides it
 * once both texts are equal, and `Ask` then reads the password from the still existing window
 * before unloading it. There is no cancel button, so closing the window is the other way out.
 */
#include "app/frmnewpassword.h"

#include "ui/controls/find.h"
#include "ui/controls/problemtip.h"
#include "ui/controls/value.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

frmNewPassword::frmNewPassword(const QString& text)
    : AppWindow(QApplication::activeWindow()),
      txtPassword(Named<QLineEdit>("txtPassword")),
      txtRepeated(Named<QLineEdit>("txtRepeated")) {
    setWindowTitle(u"Пароль администратора"_s);
    auto* explanation = new QLabel(text);
    explanation->setWordWrap(true);
    explanation->setMinimumWidth(400);
    for (QLineEdit* box : {txtPassword, txtRepeated})
        box->setEchoMode(QLineEdit::Password);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    QPushButton* ok = buttons->button(QDialogButtonBox::Ok);
    ok->setObjectName("cmdOK");
    SetDefaultButton(ok);
    connect(ok, &QPushButton::clicked, this, &frmNewPassword::Check);

    auto* form = new QFormLayout(this);
    form->addRow(explanation);
    form->addRow(u"Новый пароль:"_s, txtPassword);
    form->addRow(u"Ещё раз:"_s, txtRepeated);
    form->addRow(buttons);
    txtPassword->setFocus();
}

// Two empty boxes are equal too, so OK accepts them and `Ask` returns an empty text.
void frmNewPassword::Check() {
    if (txtPassword->text() == txtRepeated->text()) {
        hide();
        return;
    }
    // Only the repetition is cleared; the first box keeps its text, so one more entry can be
    // enough.
    txtRepeated->clear();
    SetFocusSafe(txtRepeated);
    ProblemTip::Show(*txtRepeated, u"Пароли не совпадают. Введите тот же пароль ещё раз."_s);
}

QString frmNewPassword::Ask(const QString& text) {
    auto* window = new frmNewPassword(text);
    // Closing the window discards what was typed. The caller gets an empty text, just as for two
    // empty boxes.
    const QString password = window->OpenModal() ? window->txtPassword->text() : QString();
    window->Unload();
    return password;
}
