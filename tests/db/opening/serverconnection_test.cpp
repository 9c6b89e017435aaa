#include "db/opening/serverconnection.h"

#include "db/messagelog.h"
#include "util/machine/regstore.h"
#include "util/machine/secrets.h"
#include "util/values_print.h"

#include <QSysInfo>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct FakeKeyring : Secrets {
    FakeKeyring() { Install(this); }
    QString Read(const QString& name) override { return kept.value(name); }
    bool Write(const QString& name, const QString& secret) override {
        kept[name] = secret;
        return true;
    }
    QHash<QString, QString> kept;
};

}  // namespace

TEST(ServerConnection, StartsWithThisMachineAndTheFirstSample) {
    ServerConnection connection = ServerConnection::Load();
    EXPECT_EQ(connection.server, QSysInfo::machineHostName());
    connection.server = u"  "_s;
    connection.Fit();
    EXPECT_EQ(connection.connectionString, QString());
    connection = {.server = u" srv "_s, .database = u"db"_s, .login = u"u"_s};
    connection.Fit();
    EXPECT_EQ(connection.connectionString,
              u"Provider=SQLOLEDB.1;Persist Security Info=False;Data Source=srv;User ID=u;"
              u"Initial Catalog=db;");
    EXPECT_FALSE(RegSettingExists(u"MsSqlServer"_s));
}

TEST(ServerConnection, KeepsWhatWasConfirmedAndNoPasswordInTheClear) {
    FakeKeyring keyring;
    const std::pair<QString, QString> passwords[] = {
        {u"PWD=a secret"_s, u"a secret"_s},
        {u" password = \"my;secret\""_s, u"my;secret"_s},
        {u"Pwd='O''secret' x"_s, u"O'secret"_s},
    };
    for (const auto& [typed, password] : passwords) {
        ServerConnection connection = {
            .server = u"srv"_s, .database = u"db "_s, .login = u"u"_s, .password = u"old"_s};
        connection.connectionString = u"Provider=X;Server=old;"_s + typed + u";User ID=sa;"_s;
        EXPECT_EQ(connection.Confirm(), u"Provider=X;Server=srv;User ID=u;Initial Catalog=db;");
        EXPECT_EQ(GetRegSetting(u"MsSqlConnectionString"_s), u"Provider=X;Server=srv;User ID=u");
        EXPECT_FALSE(RegSettingExists(u"MsSqlPassword"_s));
        EXPECT_EQ(ServerConnection::Load().password, password);
        EXPECT_EQ(ServerConnection::Load().database, u"db");
    }
}

TEST(ServerConnection, WarnsOnceThatThereIsNoKeyringForThePassword) {
    MessageLog told;
    for (int start = 0; start < 2; ++start)
        ServerConnection{.server = u"srv"_s, .login = u"u"_s, .password = u"secret"_s}.Confirm();
    EXPECT_EQ(told.boxes.size(), 1);
    EXPECT_EQ(ServerConnection::Load().password, QString());
}
