/*
 * Builds the frame of a dialog that shows one setting of one user and leaves reading, checking and
 * storing it to virtual methods. Start lays out the controls and shows the first user. From then
 * on m_userId names the user whose setting is on screen, and the choice in cboUser is led back to
 * it when a switch is refused or fails. OK, Apply and the copy button all store through Apply.
 * Work that may throw runs inside Try, whose result tells whether it was finished.
 */
#include "commands/editors/usersettingdialog.h"

#include "db/cdb.h"
#include "db/settings/rereading.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "ui/controls/combobox.h"
#include "ui/controls/enabling.h"
#include "ui/controls/find.h"
#include "ui/controls/scrollpane.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/formposition.h"
#include "util/messages.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

UserSettingDialog::UserSettingDialog(QWidget* owner, const CopyTexts& copyTexts)
    : AppWindow(owner),
      m_copyTexts(copyTexts),
      cboUser(Named<ComboBox>("cboUser", ComboBox::ListOnly, this)),
      m_buttons(MakeOkAndCancel(*this)) {}

bool UserSettingDialog::Start(QLayout* content, const Frame& frame) {
    CDb& db = CDb::Instance();
    m_offered = frame.users;
    const bool hasUsers = db.Multiuser() || m_offered != OfferedUsers::All;
    auto* rows = new QVBoxLayout(this);
    if (frame.heading)
        rows->addWidget(frame.heading);
    // The constructor has already made the combo box a child of the dialog, so it must be hidden
    // when no row is made for it.
    cboUser->setVisible(hasUsers);
    if (hasUsers)
        rows->addLayout(MakeUserRow(frame.userTip));
    rows->addWidget(new ScrollPane(content), 1);
    rows->addWidget(m_buttons.box);
    SetUpButtons(frame.hasApply);

    const int first = frame.firstUserId > 0 ? frame.firstUserId : db.UserID();
    // FillUsers returns the user who is really selected, who may differ from the wanted one. That
    // can be 0, so ShowSetting must cope with 0 too.
    const bool isRead = Try([&] { ShowUser(hasUsers ? FillUsers(first) : first); });
    if (!isRead) {
        Unload();
        return false;
    }
    // Connected after the first user is shown, so that filling the list can't start ChooseUser
    // while m_userId is still 0.
    connect(cboUser, &ComboBox::Clicked, this, &UserSettingDialog::ChooseUser);
    // Comes last, so that it also covers the controls that ShowSetting filled or enabled.
    if (!IsAdministrator() || m_userId == 0)
        EnableControlsByType(*this, false, {u"cmdCancel"_s});
    return true;
}

int UserSettingDialog::FillUsers(int wantedUserId) {
    for (const Account& account : GetAccounts()) {
        if (m_offered == OfferedUsers::All || !account.isAdministrator)
            cboUser->addItem(account.name, account.id);
    }
    if (cboUser->count() == 0 && m_offered == OfferedUsers::WithoutAdministrators)
        cboUser->addItem(u"Нет пользователей, кроме администраторов"_s, 0);
    // findData returns -1 for a user who is not in the list, such as an administrator left out
    // above, and max turns that into 0, the first entry. An empty list has no current data, which
    // gives 0 as the key.
    cboUser->setCurrentIndex(std::max(cboUser->findData(wantedUserId), 0));
    return cboUser->currentData().toInt();
}

QLayout* UserSettingDialog::MakeUserRow(const QString& tip) {
    auto* copy = Named<QPushButton>("cmdCopyToUser", u"Копировать..."_s);
    copy->setToolTip(m_copyTexts.buttonTip);
    connect(copy, &QPushButton::clicked, this, &UserSettingDialog::CopyToUsers);
    cboUser->setMinimumContentsLength(18);
    cboUser->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    auto* label = Named<QLabel>("lblUser", u"Пользователь:"_s);
    label->setBuddy(cboUser);
    label->setToolTip(tip);
    cboUser->setToolTip(tip);
    auto* row = new QHBoxLayout;
    row->addWidget(label);
    row->addWidget(cboUser);
    row->addWidget(copy);
    row->addStretch(1);
    return row;
}

void UserSettingDialog::SetUpButtons(bool hasApply) {
    SetDefaultButton(m_buttons.ok);
    connect(m_buttons.ok, &QPushButton::clicked, this, [this] {
        if (Apply())
            Unload();
    });
    if (!hasApply)
        return;
    QPushButton* apply = m_buttons.AddApply();
    apply->setToolTip(u"Применить и сохранить"_s);
    connect(apply, &QPushButton::clicked, this, &UserSettingDialog::Apply);
}

QPushButton* UserSettingDialog::AddDefaultButton() {
    auto* button = Named<QPushButton>("cmdDefault", u"По умолчанию"_s);
    m_buttons.box->addButton(button, QDialogButtonBox::ResetRole);
    return button;
}

QString UserSettingDialog::EditedUserName() const {
    return cboUser->Text();
}

void UserSettingDialog::ShowUser(int userId) {
    // The settings may have been changed on another machine since this program read them.
    RereadSettings();
    ShowSetting(userId);
    // Set only after ShowSetting has succeeded. If that throws, the old key stays, and Apply can't
    // store one user's values under another's key.
    m_userId = userId;
}

void UserSettingDialog::ChooseUser() {
    const int chosen = cboUser->currentData().toInt();
    if (chosen == m_userId)
        return;
    Try([&] {
        if (LeaveSetting())
            ShowUser(chosen);
    });
    // After a successful switch this selects what is already selected. After a refusal or an
    // exception it takes the list back to the user who is still shown.
    cboUser->setCurrentIndex(cboUser->findData(m_userId));
}

bool UserSettingDialog::Apply() {
    bool isValid = false;
    // The order matters: an open cell must be committed before CheckSetting can see its value. Try
    // tells only whether something was thrown, so the verdict of the check travels in isValid. A
    // failure in RefreshProgram also gives false, although the setting is stored by then.
    return CommitGrids(*this) && Try([&] { isValid = CheckSetting(); }) && isValid && Try([&] {
               StoreSetting(m_userId);
               RefreshProgram();
           });
}

void UserSettingDialog::CopyToUsers() {
    // Copying takes stored settings, so what is on screen has to be stored first.
    if (!Apply())
        return;
    Try([&] {
        const std::optional<CopyTargets> chosen =
            AskCopyTargets(m_copyTexts.title,
                           u"Выберите пользователей, которым копировать все %1 пользователя:"_s.arg(
                               m_copyTexts.subject),
                           m_userId, m_offered);
        if (!chosen)
            return;
        CopySetting(chosen->source.id, chosen->ids);
        RefreshProgram();
        // The edited user may be among the targets, and OK would undo the copy.
        ShowUser(m_userId);
        Messages::Installed().ShowMessage(
            u"Все %1 пользователя '%2' были успешно откопированы пользователям: '%3'."_s.arg(
                m_copyTexts.subject, chosen->source.name, chosen->names.join(u';')),
            Messages::Icon::Information);
    });
}

void UserSettingDialog::Unloading() {
    SaveFormPosition(*this);
}
