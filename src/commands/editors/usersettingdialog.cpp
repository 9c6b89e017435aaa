#include "commands/editors/usersettingdialog.h"

#include "commands/editors/copytargets.h"
#include "db/cdb.h"
#include "db/settings/rereading.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "ui/controls/combobox.h"
#include "ui/controls/enabling.h"
#include "ui/controls/find.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/formposition.h"
#include "util/messages.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

UserSettingDialog::UserSettingDialog(QWidget* owner, const CopyTexts& copyTexts)
    : AppWindow(owner),
      m_copyTexts(copyTexts),
      cboUser(Named<ComboBox>("cboUser", ComboBox::ListOnly, this)),
      m_buttons(new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel |
                                     QDialogButtonBox::Apply)) {
    cboUser->setVisible(CDb::Instance().Multiuser());
}

bool UserSettingDialog::Start(QLayout* content) {
    CDb& db = CDb::Instance();
    auto* rows = new QVBoxLayout(this);
    if (db.Multiuser())
        rows->addLayout(MakeUserRow());
    rows->addLayout(content);
    rows->addWidget(m_buttons);
    SetUpButtons();

    const bool isRead = Try([&] {
        if (db.Multiuser()) {
            for (const Account& account : GetAccounts())
                cboUser->addItem(account.name, account.id);
            cboUser->setCurrentIndex(cboUser->findData(db.UserID()));
        }
        ShowUser(db.UserID());
    });
    if (!isRead) {
        Unload();
        return false;
    }
    connect(cboUser, &ComboBox::Clicked, this, &UserSettingDialog::ChooseUser);
    if (!IsAdministrator())
        EnableControlsByType(*this, false, {u"cmdCancel"_s});
    return true;
}

QLayout* UserSettingDialog::MakeUserRow() {
    auto* copy = Named<QPushButton>("cmdCopyToUser", u"Копировать..."_s);
    copy->setToolTip(m_copyTexts.buttonTip);
    connect(copy, &QPushButton::clicked, this, &UserSettingDialog::CopyToUsers);
    cboUser->setMinimumContentsLength(18);
    auto* row = new QHBoxLayout;
    row->addWidget(Named<QLabel>("lblUser", u"Пользователь:"_s));
    row->addWidget(cboUser);
    row->addWidget(copy);
    row->addStretch(1);
    return row;
}

void UserSettingDialog::SetUpButtons() {
    QPushButton* ok = m_buttons->button(QDialogButtonBox::Ok);
    QPushButton* cancel = m_buttons->button(QDialogButtonBox::Cancel);
    QPushButton* apply = m_buttons->button(QDialogButtonBox::Apply);
    ok->setObjectName("cmdOK");
    cancel->setObjectName("cmdCancel");
    apply->setObjectName("cmdApply");
    apply->setText(u"При&менить"_s);
    SetDefaultButton(ok);
    SetCancelButton(cancel);
    // A cell that would be refused must not keep the user from leaving.
    cancel->setFocusPolicy(Qt::TabFocus);
    connect(ok, &QPushButton::clicked, this, [this] {
        if (Apply())
            Unload();
    });
    connect(cancel, &QPushButton::clicked, this, &UserSettingDialog::Unload);
    connect(apply, &QPushButton::clicked, this, &UserSettingDialog::Apply);
}

QPushButton* UserSettingDialog::AddDefaultButton() {
    auto* button = Named<QPushButton>("cmdDefault", u"По умолчанию"_s);
    m_buttons->addButton(button, QDialogButtonBox::ResetRole);
    return button;
}

QString UserSettingDialog::EditedUserName() const {
    return cboUser->Text();
}

bool UserSettingDialog::Try(const std::function<void()>& work) {
    try {
        work();
        return true;
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(Name(), error);
        return false;
    }
}

void UserSettingDialog::ShowUser(int userId) {
    // The settings may have been changed on another machine since this program read them.
    RereadSettings();
    ShowSetting(userId);
    m_userId = userId;
}

void UserSettingDialog::ChooseUser() {
    const int chosen = cboUser->currentData().toInt();
    if (chosen != m_userId && !Try([&] { ShowUser(chosen); }))
        cboUser->setCurrentIndex(cboUser->findData(m_userId));
}

bool UserSettingDialog::Apply() {
    return CommitGrids(*this) && Try([&] {
               StoreSetting(m_userId);
               RefreshProgram();
           });
}

void UserSettingDialog::CopyToUsers() {
    if (!Apply())
        return;
    Try([&] {
        const std::optional<CopyTargets> chosen = AskCopyTargets(
            m_copyTexts.title,
            u"Выберите пользователей, которым копировать все настройки %1 пользователя:"_s.arg(
                m_copyTexts.subject),
            m_userId);
        if (!chosen)
            return;
        CopySetting(chosen->source.id, chosen->ids);
        RefreshProgram();
        // The edited user may be among the targets, and OK would undo the copy.
        ShowUser(m_userId);
        Messages::Installed().ShowMessage(
            u"Все настройки %1 пользователя '%2' были успешно откопированы пользователям: '%3'."_s
                .arg(m_copyTexts.subject, chosen->source.name, chosen->names.join(u';')),
            Messages::Icon::Information);
    });
}

void UserSettingDialog::Unloading() {
    SaveFormPosition(*this);
}
