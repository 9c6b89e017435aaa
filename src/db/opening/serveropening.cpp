#include "db/opening/serveropening.h"

#include "db/cdb.h"
#include "db/opening/serverconnection.h"
#include "db/opening/serverrights.h"
#include "db/openingscreen.h"
#include "sql/server/connectionstring.h"
#include "sql/server/sqlservertexts.h"
#include "util/machine/regstore.h"
#include "util/messages.h"

#include <QNetworkInterface>
#include <QRegularExpression>
#include <QSysInfo>

#include <optional>

using namespace Qt::StringLiterals;

namespace {

const ServerTexts* textsForTests = nullptr;

/// What the server accepted last. A change of user must not ask for the password again where there
/// is no keyring, nor follow settings that are meant for the next start.
std::optional<ServerAccess> accepted;

ServerAccess AccessTo(const QString& database) {
    if (database.isEmpty())
        return ServerConnection::Load().Access();
    ServerAccess access = accepted ? *accepted : ServerConnection::Load().Access();
    access.connectionString = WithOtherCatalog(access.connectionString, database);
    return access;
}

/// An empty password that is only a guess would count as a failed attempt, and servers lock a login
/// after a few of these.
bool IsWorthTrying(const ServerAccess& access) {
    return !access.password.isEmpty() || (accepted && accepted->password.isEmpty());
}

/// Shows the reason when it fails.
bool TryAccess(Connection& connection, const ServerAccess& access) {
    try {
        // The server would choose one of its own, such as "master".
        if (CatalogOf(access.connectionString).isEmpty())
            throw DbError(DbError::Kind::Other, u"Не указано имя базы данных на сервере."_s);
        connection.OpenServer(access.connectionString, access.password, CurrentServerTexts());
        RequireRightToRead(connection);
        accepted = access;
        return true;
    } catch (const DbError& error) {
        connection.Close();
        Messages::Installed().ShowMessage(error.Text(), Messages::Icon::Critical,
                                          u"Соединение с Microsoft SQL Server"_s);
        return false;
    }
}

}  // namespace

bool UsesServer() {
    return GetRegSetting(u"DBMS"_s) == EngineName(Engine::SqlServer);
}

ServerOpening ConnectToServer(Connection& connection, const QString& database) {
    if (const ServerAccess known = AccessTo(database);
        IsWorthTrying(known) && TryAccess(connection, known))
        return ServerOpening::Opened;
    while (const std::optional<ServerAccess> access =
               OpeningScreen::Installed().AskServerAccess()) {
        if (TryAccess(connection, *access))
            return ServerOpening::Corrected;
    }
    return ServerOpening::Cancelled;
}

void OpenServerDatabase(Connection& connection, const QString& database) {
    const ServerAccess access = AccessTo(database);
    connection.OpenServer(access.connectionString, access.password, CurrentServerTexts());
}

bool IsOnRemoteServer() {
    const Connection& connection = CDb::Instance().Con();
    return connection.IsOnServer() && !IsThisMachine(connection.Property(u"Data Source"_s));
}

bool IsThisMachine(const QString& server) {
    static const QRegularExpression aroundHost(uR"(^tcp:|[,\\].*$)"_s);
    const QString host = server.trimmed().toLower().remove(aroundHost).trimmed();
    if (const QHostAddress address(host); !address.isNull())
        return address.isLoopback() || QNetworkInterface::allAddresses().contains(address);
    const QString ownName = QSysInfo::machineHostName().toLower();
    return QStringList{u"localhost"_s, u"(local)"_s, u"."_s, ownName, ownName.section(u'.', 0, 0)}
        .contains(host);
}

const ServerTexts& CurrentServerTexts() {
    return textsForTests ? *textsForTests : SqlServerTexts();
}

ServerTextsForTests::ServerTextsForTests(const ServerTexts& texts)
    : m_previous(std::exchange(textsForTests, &texts)) {}

ServerTextsForTests::~ServerTextsForTests() {
    textsForTests = m_previous;
    accepted.reset();
}
