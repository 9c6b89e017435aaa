#pragma once

#include "sql/server/connectionstring.h"

#include <QString>

/// All that is needed to connect. The connection string names the database and holds no password.
struct ServerAccess {
    QString connectionString;
    QString password;
};

/// This machine's SQL Server settings, which the connection dialog shows and stores.
struct ServerConnection {
    QString server;
    QString database;
    QString login;
    QString password;
    /// As typed or chosen from `ConnectionStringSamples`.
    QString connectionString;

    static ServerConnection Load();
    ServerDetails Details() const;
    /// The connection string decides where there is one; otherwise it is built from the fields.
    ServerAccess Access() const;

    /// Updates the connection string from the other fields; an empty one starts from the first
    /// sample. Does nothing without a server.
    void Fit();
    /// Stores the settings, with the password protected, and returns the connection string. The
    /// password is not part of it.
    QString Confirm();
};

/// Puts the server's password into the keyring. With `warns` the user is told when that fails.
void KeepServerPassword(const QString& password, bool warns = true);
