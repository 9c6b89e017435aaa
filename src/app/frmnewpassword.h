#pragma once

#include "ui/windows/appwindow.h"

#include <QLineEdit>

/// Asks for a new password, which has to be typed twice.
class frmNewPassword : public AppWindow {
    Q_OBJECT

public:
    /// Shows the text above the two boxes. Returns an empty text when the user leaves them empty or
    /// closes the window.
    static QString Ask(const QString& text);

private:
    explicit frmNewPassword(const QString& text);
    void Check();

    QLineEdit* const txtPassword;
    QLineEdit* const txtRepeated;
};
