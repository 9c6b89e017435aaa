#pragma once

#include "db/cdb.h"
#include "ui/windows/appwindow.h"

#include <QComboBox>
#include <QLineEdit>

#include <optional>

/// Lets a user of the open database in.
class frmLogin : public AppWindow {
    Q_OBJECT

public:
    /// Signs nobody in: whoever asks does. Nothing when the user cancelled.
    static std::optional<CDb::User> Ask();

private:
    explicit frmLogin(QWidget* owner);
    void Check();

    QComboBox* const cboUser;
    QLineEdit* const txtPassword;
    std::optional<CDb::User> m_user;
};
