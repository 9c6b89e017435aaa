#pragma once

#include <QString>

class Connection;

/// An empty database on a real PostgreSQL server, for tests of the server backend. The first one of
/// a process starts a cluster in a temporary folder, reachable only through a socket there. The
/// cluster and its folder go away with the process, even when that is killed.
class PostgresDatabase {
public:
    /// Throws `std::runtime_error` when the cluster does not start.
    PostgresDatabase();

    static QString Server();
    static QString User();
    /// It looks like the end of one setting and a second one, so that every login tests the
    /// quoting.
    static QString Password();
    const QString& Name() const { return m_name; }
    /// As a user would store it, without the password.
    QString ConnectionString() const;

    /// Opens the connection on this database with `PostgresTexts`.
    void Open(Connection& connection) const;
    /// Ends all connections to this database from the server's side, as a broken network would.
    void CutConnections() const;
    /// Makes the server drop all connections without taking leave, and waits until it is back.
    static void CrashServer();

private:
    QString m_name;
};
