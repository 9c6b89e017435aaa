#pragma once

#include "ui/windows/appwindow.h"

#include <QListWidget>

/// Which of the databases that this machine knows is opened when the program starts.
class frmSelectDb : public AppWindow {
    Q_OBJECT

public:
    /// Empty when the user cancelled.
    static QString Ask();

private:
    frmSelectDb();
    void Browse();

    QListWidget* const lstDbList;
    QString m_path;
};
