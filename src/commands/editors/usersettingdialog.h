#pragma once

#include "commands/editors/copytargets.h"
#include "ui/forms/dialogparts.h"
#include "ui/windows/appwindow.h"

#include <functional>
#include <vector>

class ComboBox;
class QLayout;
class QPushButton;

/// The frame of a dialog in which an administrator edits one setting of any user: the choice of the
/// user, the button that copies the setting to others, and OK, Cancel and Apply. A failure is
/// reported once and leaves the dialog open. Other users can only look and cancel.
class UserSettingDialog : public AppWindow {
    Q_OBJECT

protected:
    struct CopyTexts {
        /// The title of the list of users.
        QString title;
        /// Completes "все ... пользователя": "настройки меню".
        QString subject;
        QString buttonTip;
    };

    struct Frame {
        /// A dialog that leaves out the administrators has its choice of users even while nobody
        /// signs in.
        OfferedUsers users = OfferedUsers::All;
        /// The user to show first, if he is offered. 0 means the signed-in user.
        int firstUserId = 0;
        bool hasApply = true;
        /// Stands above the choice of the user.
        QWidget* heading = nullptr;
        QString userTip = {};
    };

    UserSettingDialog(QWidget* owner, const CopyTexts& copyTexts);

    /// Puts the frame around `content` and shows the first user's setting. Returns false, after
    /// reporting why and unloading the dialog, when it can't be read.
    [[nodiscard]] bool Start(QLayout* content, const Frame& frame);
    [[nodiscard]] bool Start(QLayout* content) { return Start(content, {}); }
    /// Adds the button "По умолчанию". Call it before `Start`.
    QPushButton* AddDefaultButton();

    /// Returns 0 when there is no user to offer.
    int EditedUserId() const { return m_userId; }
    QString EditedUserName() const;
    /// Stores what is shown, including an open cell. Returns false when that was refused or failed.
    bool Apply();

    // These throw on failure.

    /// Returns whether what is shown can be stored. If not, it has told the user why.
    virtual bool CheckSetting() { return true; }
    /// Called before another user's setting is shown. Drops what was not applied, unless a dialog
    /// keeps it. Returns false, after telling the user why, when he must stay.
    virtual bool LeaveSetting() { return true; }
    virtual void ShowSetting(int userId) = 0;
    virtual void StoreSetting(int userId) = 0;
    virtual void CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) = 0;
    /// Brings the program in line with the signed-in user's setting, after something was stored.
    virtual void RefreshProgram() = 0;

    void Unloading() override;

private:
    QLayout* MakeUserRow(const QString& tip);
    /// Returns the key of the user who is chosen afterwards, or 0 when none is offered.
    int FillUsers(int wantedUserId);
    void SetUpButtons(bool hasApply);
    void ShowUser(int userId);
    void ChooseUser();
    void CopyToUsers();

    const CopyTexts m_copyTexts;
    ComboBox* const cboUser;
    const DialogButtons m_buttons;
    OfferedUsers m_offered = OfferedUsers::All;
    int m_userId = 0;
};
