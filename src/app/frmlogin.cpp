/*
 * Asks for an account and its password until they match or the user gives up. `Ask` opens the
 * window modally and waits; `Check` stores the accepted user in `m_user` and hides the window,
 * which lets `Ask` go on, copy the result and unload the window. A wrong password keeps the window
 * open for another try.
 */
#include "app/frmlogin.h"

#include "db/users/signin.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "util/messages.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QFocusEvent>
#include <QFormLayout>
#include <QPushButton>

using namespace Qt::StringLiterals;

frmLogin::frmLogin(QWidget* owner)
    : AppWindow(owner),
      cboUser(Named<QComboBox>("cboUser")),
      txtPassword(Named<QLineEdit>("txtPassword")) {
    setWindowTitle(u"Авторизация"_s);
    for (const Account& account : GetAccounts())
        cboUser->addItem(account.name, account.id);
    // `findData` gives -1 when the last account is no longer listed; `max` turns that into 0, the
    // first user.
    cboUser->setCurrentIndex(std::max(0, cboUser->findData(GetLastAccount())));
    txtPassword->setEchoMode(QLineEdit::Password);

    const DialogButtons buttons = MakeOkAndCancel(*this);
    SetDefaultButton(buttons.ok);
    connect(buttons.ok, &QPushButton::clicked, this, &frmLogin::Check);

    auto* form = new QFormLayout(this);
    form->addRow(u"Пользователь:"_s, cboUser);
    form->addRow(u"Пароль:"_s, txtPassword);
    form->addRow(buttons.box);
    // In the list of users, the letters of a password would choose another user.
    txtPassword->setFocus();
    cboUser->installEventFilter(this);
}

/// Goes on to the password when the list of users has closed.
bool frmLogin::eventFilter(QObject*, QEvent* event) {
    // Focus that comes back from a closed drop-down list has this reason. Tab or a click has
    // another one, so the list can still be reached and used from the keyboard. The type is tested
    // first because the cast is valid only for focus events.
    const bool isBack = event->type() == QEvent::FocusIn &&
                        static_cast<QFocusEvent*>(event)->reason() == Qt::PopupFocusReason;
    if (isBack)
        txtPassword->setFocus();
    // The event is only watched: the box must still handle it.
    return false;
}

void frmLogin::Check() {
    // Each attempt overwrites `m_user`, so a failed one leaves no user behind.
    m_user = CheckPassword(cboUser->currentData().toInt(), txtPassword->text());
    if (m_user) {
        hide();
        return;
    }
    Messages::Installed().ShowMessage(u"Неверное имя пользователя или пароль!"_s,
                                      Messages::Icon::Critical, windowTitle());
    // The rejected password is selected, so that typing replaces it.
    SetFocusSafe(txtPassword, {.selectAll = true});
}

std::optional<CDb::User> frmLogin::Ask() {
    auto* window = new frmLogin(QApplication::activeWindow());
    const bool isChecked = window->OpenModal();
    // Copied before `Unload`, after which the window must not be used.
    const std::optional<CDb::User> user = isChecked ? window->m_user : std::nullopt;
    window->Unload();
    return user;
}
