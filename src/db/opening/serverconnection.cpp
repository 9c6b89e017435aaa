/*
 * Loads, completes and stores the settings for connecting to SQL Server. The password lives in the
 * keyring and the rest in the machine's settings, so a password typed into the connection string
 * is taken out before the string is used or stored. Load fills the fields, Access derives what a
 * connection needs without changing them, and Confirm fits the string to the fields and saves
 * everything.
 */
#include "db/opening/serverconnection.h"

#include "util/machine/regstore.h"
#include "util/machine/secrets.h"
#include "util/messages.h"

#include <QSysInfo>

using namespace Qt::StringLiterals;

namespace {

const QString passwordName = u"MsSqlPassword"_s;

}  // namespace

ServerConnection ServerConnection::Load() {
    // Until a server has been stored, this computer's own name is suggested.
    return {
        .server = GetRegSetting(u"MsSqlServer"_s, QSysInfo::machineHostName()),
        .database = GetRegSetting(u"MsSqlDb"_s),
        .login = GetRegSetting(u"MsSqlLogin"_s),
        .password = Secrets::Installed().Read(passwordName),
        .connectionString = GetRegSetting(u"MsSqlConnectionString"_s),
    };
}

ServerDetails ServerConnection::Details() const {
    return {server.trimmed(), login.trimmed(), database.trimmed()};
}

ServerAccess ServerConnection::Access() const {
    QString text = connectionString.trimmed();
    TakePassword(text);
    // Tested after the password is taken out, so a string that held nothing else counts as empty
    // and is built from the fields.
    if (text.isEmpty())
        text = BuildSqlServerConnectionString(Details(), ServerProvider::OleDb);
    return {WithCatalog(text, database.trimmed()), password};
}

void ServerConnection::Fit() {
    const ServerDetails details = Details();
    if (details.server.isEmpty())
        return;
    connectionString = connectionString.isEmpty()
                           ? BuildSqlServerConnectionString(details, ServerProvider::OleDb)
                           : ApplyConnectionDetails(connectionString, details);
}

QString ServerConnection::Confirm() {
    // Must come before Fit and the saving below, or the password would be stored in plain
    // settings. One typed into the string wins over the field.
    if (const QString typed = TakePassword(connectionString); !typed.isEmpty())
        password = typed;
    Fit();
    for (QString* field : {&server, &database, &login, &password, &connectionString})
        *field = field->trimmed();

    // Without a keyring the password is typed at each start. The first time is enough to say so.
    const bool isKnownLogin =
        RegSettingExists(u"MsSqlLogin"_s) && GetRegSetting(u"MsSqlLogin"_s) == login;
    SaveRegSetting(u"MsSqlServer"_s, server);
    SaveRegSetting(u"MsSqlDb"_s, database);
    // Must follow the comparison above, which would otherwise always find the login known.
    SaveRegSetting(u"MsSqlLogin"_s, login);
    SaveRegSetting(u"MsSqlConnectionString"_s, connectionString);
    KeepServerPassword(password, !isKnownLogin);
    return WithCatalog(connectionString, database);
}

void KeepServerPassword(const QString& password, bool warns) {
    // An empty password is written too, but nobody is told if that fails, as there is nothing to
    // type again.
    if (!Secrets::Installed().Write(passwordName, password) && !password.isEmpty() && warns)
        Messages::Installed().ShowMessage(
            u"Не удалось сохранить пароль в хранилище паролей системы. При следующем запуске "
            u"программы его придётся ввести снова."_s,
            Messages::Icon::Warning);
}
