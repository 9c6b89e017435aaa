#pragma once

#include "ui/windows/appwindow.h"

#include <QListWidget>

/// The start-up dialog that chooses among the databases known on this machine.
class frmSelectDb : public AppWindow {
    Q_OBJECT

public:
    /// Returns the chosen database, or an empty text when the user cancels.
    static QString Ask();

private:
    frmSelectDb();
    void Browse();

    QListWidget* const lstDbList;
    QString m_path;
};
