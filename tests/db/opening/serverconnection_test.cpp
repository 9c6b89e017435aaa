#include "db/opening/serverconnection.h"

#include "db/practice.h"

#include <QSysInfo>

using namespace Qt::StringLiterals;

TEST(ServerConnection, StartsWithThisMachineAndTheFirstSample) {
    FakeHost host;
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
    EXPECT_TRUE(host.registry.empty());
}

TEST(ServerConnection, KeepsWhatWasConfirmedAndNoPasswordInTheClear) {
    FakeHost host;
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
        EXPECT_EQ(host.registry[u"MsSqlConnectionString"_s], u"Provider=X;Server=srv;User ID=u");
        for (const auto& [key, value] : host.registry)
            EXPECT_FALSE(value.contains(u"secret")) << key.toStdString();
        EXPECT_EQ(ServerConnection::Load().password, password);
        EXPECT_EQ(ServerConnection::Load().database, u"db");
    }
}
