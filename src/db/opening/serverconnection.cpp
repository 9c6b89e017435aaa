#include "db/opening/serverconnection.h"

#include "db/host.h"
#include "sql/connectionstring.h"

#include <QSysInfo>

using namespace Qt::StringLiterals;

ServerConnection ServerConnection::Load() {
    Host& host = Host::Installed();
    return {
        .server = host.GetRegSetting(u"MsSqlServer"_s, QSysInfo::machineHostName()),
        .database = host.GetRegSetting(u"MsSqlDb"_s, {}),
        .login = host.GetRegSetting(u"MsSqlLogin"_s, {}),
        .password = host.Unprotect(host.GetRegSetting(u"MsSqlPassword"_s, {})),
        .connectionString = host.GetRegSetting(u"MsSqlConnectionString"_s, {}),
    };
}

void ServerConnection::Fit() {
    const ServerDetails details = {server.trimmed(), login.trimmed(), database.trimmed()};
    if (details.server.isEmpty())
        return;
    connectionString = connectionString.isEmpty()
                           ? BuildSqlServerConnectionString(details, ServerProvider::OleDb)
                           : ApplyConnectionDetails(connectionString, details);
}

QString ServerConnection::Confirm() {
    if (const QString typed = TakePassword(connectionString); !typed.isEmpty())
        password = typed;
    Fit();
    for (QString* field : {&server, &database, &login, &password, &connectionString})
        *field = field->trimmed();

    Host& host = Host::Installed();
    host.SaveRegSetting(u"MsSqlServer"_s, server);
    host.SaveRegSetting(u"MsSqlDb"_s, database);
    host.SaveRegSetting(u"MsSqlLogin"_s, login);
    host.SaveRegSetting(u"MsSqlPassword"_s, host.Protect(password));
    host.SaveRegSetting(u"MsSqlConnectionString"_s, connectionString);
    return WithCatalog(connectionString, database);
}
