#pragma once

#include <QString>

/// The SQL Server that this machine works with, as the connection dialog shows it and keeps it for
/// the next time.
struct ServerConnection {
    QString server;
    QString database;
    QString login;
    QString password;
    /// As typed or chosen from `ConnectionStringSamples`.
    QString connectionString;

    static ServerConnection Load();

    /// Fits the connection string to the other fields; an empty one becomes the first sample.
    /// Nothing happens without a server.
    void Fit();
    /// Keeps everything, the password only protected, and gives the string to connect with. The
    /// password goes beside it.
    QString Confirm();
};

/// Puts the server's password into the keyring, and warns the user when that fails.
void KeepServerPassword(const QString& password);
