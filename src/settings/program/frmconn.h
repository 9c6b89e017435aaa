#pragma once

#include "db/opening/serverconnection.h"
#include "ui/windows/appwindow.h"

#include <optional>

class ComboBox;
class QLineEdit;

/// The dialog for this machine's connection to SQL Server.
class frmConn : public AppWindow {
    Q_OBJECT

public:
    /// Shows the dialog modally. On OK it stores the settings and returns them; on Cancel it
    /// returns no value and stores nothing.
    static std::optional<ServerAccess> FormOpen(QWidget* owner);

protected:
    void Unloading() override;

private:
    frmConn(QWidget* owner, const ServerConnection& stored);
    QWidget* MakePanel();

    ServerConnection Typed() const;
    /// Puts the typed server, login and database into the connection string and its samples.
    void FitConnectionString();

    QLineEdit* const txtMsSqlServer;
    QLineEdit* const txtMsSqlDb;
    QLineEdit* const txtMsSqlLogin;
    QLineEdit* const txtMsSqlPassword;
    ComboBox* const cboMsSqlConn;
};
