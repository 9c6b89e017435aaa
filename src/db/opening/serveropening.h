#pragma once

#include <QString>

class Connection;
struct ServerTexts;

/// Returns whether this machine's setting `DBMS` says that the database lies on SQL Server.
bool UsesServer();

enum class ServerOpening {
    Opened,
    /// The user had to correct the settings, so it may be another database than the one asked for.
    Corrected,
    Cancelled,
};
/// Connects to the database that this machine's settings name, or to `database` on the server that
/// was used last. Without a known password it shows the connection dialog at once, and after each
/// failure the reason and then the dialog.
ServerOpening ConnectToServer(Connection& connection, const QString& database);
/// Connects to a database of the server that was used last, and asks nothing. Throws on failure.
void OpenServerDatabase(Connection& connection, const QString& database);

/// Returns whether the open database lies on a server on another machine, whose files and folders
/// can't be seen from here.
bool IsOnRemoteServer();
/// Takes a server as a connection string names it: "host", "host,port" or "host\instance".
bool IsThisMachine(const QString& server);

/// Returns the dialect in which the program speaks to servers, which is SQL Server's.
const ServerTexts& CurrentServerTexts();

/// Puts another dialect in its place while it lives, for a server that tests can start.
class ServerTextsForTests {
public:
    explicit ServerTextsForTests(const ServerTexts& texts);
    ~ServerTextsForTests();
    Q_DISABLE_COPY_MOVE(ServerTextsForTests)

private:
    const ServerTexts* m_previous;
};
