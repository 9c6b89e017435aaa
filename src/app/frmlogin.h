#pragma once

#include "db/cdb.h"
#include "ui/windows/appwindow.h"

#include <QComboBox>
#include <QLineEdit>

#include <optional>

/// The sign-in window of the open database.
class frmLogin : public AppWindow {
    Q_OBJECT

public:
    /// Returns the user whose password was accepted, or no value on Cancel. The caller signs that
    /// user in.
    static std::optional<CDb::User> Ask();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    explicit frmLogin(QWidget* owner);
    void Check();

    QComboBox* const cboUser;
    QLineEdit* const txtPassword;
    std::optional<CDb::User> m_user;
};
