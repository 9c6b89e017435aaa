#pragma once

#include "ui/windows/appwindow.h"

#include <functional>
#include <vector>

class ComboBox;
class QDialogButtonBox;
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
        /// Completes "все настройки ... пользователя": "меню".
        QString subject;
        QString buttonTip;
    };

    UserSettingDialog(QWidget* owner, const CopyTexts& copyTexts);

    /// Puts the frame around `content` and shows the signed-in user's setting. Returns false, after
    /// reporting why and unloading the dialog, when it can't be read.
    [[nodiscard]] bool Start(QLayout* content);
    /// Adds the button "По умолчанию". Call it before `Start`.
    QPushButton* AddDefaultButton();

    int EditedUserId() const { return m_userId; }
    QString EditedUserName() const;
    /// Stores what is shown, including an open cell. Returns false when that was refused or failed.
    bool Apply();
    /// Runs `work` and returns whether it succeeded. A failure is reported.
    bool Try(const std::function<void()>& work);

    // These throw on failure.

    virtual void ShowSetting(int userId) = 0;
    virtual void StoreSetting(int userId) = 0;
    virtual void CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) = 0;
    /// Brings the program in line with the signed-in user's setting, after something was stored.
    virtual void RefreshProgram() = 0;

    void Unloading() override;

private:
    QLayout* MakeUserRow();
    void SetUpButtons();
    void ShowUser(int userId);
    void ChooseUser();
    void CopyToUsers();

    const CopyTexts m_copyTexts;
    ComboBox* const cboUser;
    QDialogButtonBox* const m_buttons;
    int m_userId = 0;
};
