#include "sql/columntypes.h"

#include "util/values/adotype.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(ColumnTypes, UsersChooseAmongTheirOwn) {
    const auto ddl = [](const QString& field, const QString& type, Engine engine) {
        return GetUserFieldTypeDdl(u"tblMain"_s, field, type, engine);
    };
    EXPECT_EQ(ddl(u"Name"_s, u"Текстовый"_s, Engine::File),
              u"[Name] TEXT(255) WITH COMP NOT NULL DEFAULT \"\""_s);
    EXPECT_EQ(ddl(u"Name"_s, u""_s, Engine::SqlServer),
              u"[Name] NVARCHAR(255) NOT NULL DEFAULT ''"_s);
    EXPECT_EQ(ddl(u"Sum"_s, u"Числовой дробный"_s, Engine::File), u"[Sum] DOUBLE"_s);
    EXPECT_EQ(ddl(u"ID"_s, u"Текстовый"_s, Engine::File),
              u"[ID] AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY"_s);
    EXPECT_EQ(ddl(u"Id"_s, u"Числовой"_s, Engine::SqlServer), u"[Id] INTEGER"_s);
    EXPECT_EQ(ddl(u"Name"_s, u"Телефон"_s, Engine::File), u""_s);
}

TEST(ColumnTypes, AreToldFromTheColumn) {
    EXPECT_EQ(GetUserFieldType(Ado::VarWChar, 255), u"Текстовый"_s);
    EXPECT_EQ(GetUserFieldType(Ado::VarWChar, 256), u"Большой текст"_s);
    EXPECT_EQ(GetUserFieldType(Ado::Currency, 8), u"Числовой дробный"_s);
    EXPECT_EQ(GetUserFieldType(Ado::Unknown, 0), u""_s);
    EXPECT_EQ(GetUserFieldType(17, 1), u""_s);
}

TEST(ColumnTypes, ACopyHoldsWhatTheColumnHeld) {
    struct Case {
        int type;
        int size;
        QString file;
        QString server;
    };
    const QString fileText = u"[F] TEXT(255) WITH COMP NOT NULL DEFAULT \"\""_s;
    const QString fileLongText = u"[F] LONGTEXT WITH COMP NOT NULL DEFAULT \"\""_s;
    const QString serverLongText = u"[F] NVARCHAR(MAX) NOT NULL DEFAULT ''"_s;
    const Case cases[] = {
        {Ado::VarWChar, 0, fileText, u"[F] NVARCHAR(255) NOT NULL DEFAULT ''"_s},
        // The long texts of a server: cut to 255 characters they would be lost.
        {Ado::VarWChar, 4000, fileLongText, u"[F] NVARCHAR(4000) NOT NULL DEFAULT ''"_s},
        {Ado::VarWChar, 5000, fileLongText, serverLongText},
        {Ado::LongVarChar, 0, fileLongText, serverLongText},
        {Ado::LongVarWChar, 536870910, fileLongText, serverLongText},
        {Ado::Currency, 8, u"[F] CURRENCY"_s, u"[F] MONEY"_s},
        {17, 1, u"[F] INTEGER"_s, u"[F] INTEGER"_s},
        {Ado::Unknown, 0, u""_s, u""_s},
    };
    for (const Case& each : cases) {
        const FieldShape column{.name = u"F"_s, .type = each.type, .size = each.size};
        EXPECT_EQ(GetColumnDdl(column, Engine::File), each.file);
        EXPECT_EQ(GetColumnDdl(column, Engine::SqlServer), each.server);
    }
    const ColumnDdlOptions onlyWord{.keyOfTable = u"t"_s, .withName = false};
    EXPECT_EQ(GetColumnDdl({.name = u"F"_s, .type = Ado::Boolean}, Engine::File, onlyWord),
              u"YESNO"_s);
    EXPECT_EQ(GetColumnDdl({.name = u"ID"_s, .type = Ado::Integer}, Engine::SqlServer, onlyWord),
              u"INTEGER"_s);
}

TEST(ColumnTypes, MakeTables) {
    EXPECT_EQ(BuildCreateTableSql(
                  u"tblX"_s, {{u"ID"_s, u""_s}, {u"Odd"_s, u"?"_s}, {u"Born"_s, u"Дата и время"_s}},
                  Engine::SqlServer),
              u"CREATE TABLE [tblX] ([ID] INTEGER IDENTITY CONSTRAINT PK_tblX PRIMARY KEY, "
              u"[Born] DATETIME)"_s);
    const std::vector<FieldShape> columns = {{.name = u"Born"_s, .type = Ado::Date},
                                             {.name = u"s_GUID"_s, .type = Ado::VarWChar}};
    EXPECT_EQ(BuildCreateTableSqlFromColumns(u"[tblX]"_s, columns, true, Engine::File),
              u"CREATE TABLE [tblX] ([ID] AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
              u"[Born] DATETIME)"_s);
    EXPECT_EQ(BuildCreateTableSqlFromColumns(u"tblX"_s, columns, false, Engine::File),
              u"CREATE TABLE [tblX] ([Born] DATETIME)"_s);
}
