#include "db/messagelog.h"
#include "db/practice.h"
#include "db/schema/columns.h"
#include "db/schema/deletion.h"
#include "db/schema/design/fielddeletion.h"
#include "db/schema/design/fielddesign.h"
#include "db/schema/design/tabledesign.h"
#include "db/schema/indexes.h"
#include "db/schema/views.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "postgres/postgresdatabase.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;
using Uniqueness = FieldProperties::Uniqueness;

namespace {

const QString patients = u"tblMain"_s;

/// Patients on a real server, under two views with a "*". The upper one is listed first.
struct DesignOnServer : testing::Test {
    DesignOnServer() {
        database.Open(db.Con());
        Run(u"CREATE TABLE tblSettings (SettingName TEXT(255) NOT NULL, SettingValue LONGTEXT)"_s);
        CreateTable({.name = patients,
                     .caption = u"Пациенты"_s,
                     .fields = {{u"ID"_s, u"ID"_s, u"Числовой"_s},
                                {u"Card"_s, u"Карта"_s, u"Текстовый"_s},
                                {u"Surname"_s, u"Фамилия"_s, u"Текстовый"_s}}});
        ReplaceView(u"qdfMain"_s, u"SELECT tblMain.*, LEN(Surname) AS SizeCalc FROM tblMain"_s);
        ReplaceView(u"qdfAbove"_s, u"SELECT * FROM qdfMain"_s);
        for (const QString& row : {u"'12', 'Орлова'"_s, u"'', 'Ёлкин'"_s, u"'', 'Ёлкин'"_s})
            Run(u"INSERT INTO tblMain (Card, Surname) VALUES (%1)"_s.arg(row));
    }
    ~DesignOnServer() override { db.Con().Close(); }

    void Run(const QString& sql) { db.Con().Execute(sql); }
    QString Text(const QString& sql) { return Values::ToText(db.Con().QueryValue(sql)); }
    static QString Shown() { return GetTableFieldNames(u"qdfAbove"_s).join(u' '); }

    /// Returns why the change was refused, or an empty text.
    static QString Change(const QString& field, const std::function<void(FieldDesign&)>& edit) {
        try {
            FieldDesign design = LoadField(u"qdfMain"_s, field);
            edit(design);
            SaveField(design);
            return {};
        } catch (const DbError& error) {
            return error.Text();
        }
    }
    static QString Retype(const QString& field, const QString& type) {
        return Change(field, [&](FieldDesign& f) { f.type = type; });
    }
    static QString SetUnique(const QString& field, Uniqueness unique) {
        return Change(field, [&](FieldDesign& f) { f.properties.unique = unique; });
    }

    PostgresDatabase database;
    FakeHost host;
    MessageLog told;
    CDb& db = CDb::Instance();
};

}  // namespace

TEST_F(DesignOnServer, ViewsWithAStarFollowEveryChangeOfAField) {
    SaveField({.table = patients, .name = u"Paid"_s, .type = u"Да/Нет"_s, .properties = {u"Да"_s}});
    EXPECT_EQ(Shown(), u"ID Card Surname Paid SizeCalc");

    SaveField({.table = u"qdfMain"_s,
               .name = u"LineCalc"_s,
               .kind = FieldDesign::Kind::Calculated,
               .properties = {.caption = u"Строка"_s, .formula = u"Surname & Card"_s}});
    EXPECT_EQ(Change(u"Surname"_s, [](FieldDesign& f) { f.name = u"LastName"_s; }), u"");
    EXPECT_EQ(Shown(), u"ID Card LastName Paid SizeCalc LineCalc");
    EXPECT_EQ(Text(u"SELECT LineCalc FROM qdfAbove WHERE ID = 1"_s), u"Орлова12");

    db.Cat().EnsureIndexed(patients, u"Card"_s);
    EXPECT_TRUE(FindTableColumn(patients, u"Card"_s)->indexed);
    DeleteField(patients, u"Card"_s);
    EXPECT_EQ(Shown(), u"ID LastName Paid SizeCalc LineCalc");
    EXPECT_EQ(Text(u"SELECT LineCalc FROM qdfAbove WHERE ID = 1"_s), u"Орлова");

    EXPECT_TRUE(DeleteDbTable(u"qdfAbove"_s));
    EXPECT_FALSE(TableExists(u"qdfAbove"_s));
}

TEST_F(DesignOnServer, ANewTypeKeepsEveryValueOrChangesNothing) {
    // More rows than one statement converts.
    for (int i = 0; i < 9; ++i)
        Run(u"INSERT INTO tblMain (Card, Surname) SELECT Card, Surname FROM tblMain"_s);
    Run(u"UPDATE tblMain SET Card = '1234567,25' WHERE ID = 1"_s);
    Run(u"UPDATE tblMain SET Card = 'нет' WHERE ID = 1500"_s);
    EXPECT_TRUE(Retype(u"Card"_s, u"Числовой дробный"_s).endsWith(u"Запись: ID=1500."));
    EXPECT_EQ(Shown(), u"ID Card Surname SizeCalc");

    Run(u"UPDATE tblMain SET Card = '' WHERE ID = 1500"_s);
    const QString filled = Text(u"SELECT COUNT(*) FROM tblMain WHERE Card <> ''"_s);
    EXPECT_EQ(Retype(u"Card"_s, u"Числовой дробный"_s), u"");
    EXPECT_EQ(Text(u"SELECT COUNT(Card) FROM qdfAbove"_s), filled);
    EXPECT_EQ(db.Con().QueryValue(u"SELECT MAX(Card) FROM qdfAbove"_s), 1234567.25);

    EXPECT_EQ(Retype(u"Card"_s, u"Текстовый"_s), u"");
    EXPECT_EQ(Text(u"SELECT Card FROM qdfAbove WHERE ID = 1"_s), u"1234567,25");
    EXPECT_FALSE(IsFieldNullable(patients, u"Card"_s));

    Run(u"UPDATE tblMain SET Card = IIf(ID = 1, '05.03.2024', '')"_s);
    EXPECT_EQ(Retype(u"Card"_s, u"Дата и время"_s), u"");
    EXPECT_EQ(Text(u"SELECT Month(Card) FROM qdfAbove WHERE ID = 1"_s), u"3");
}

TEST_F(DesignOnServer, AUniqueIndexIgnoresEmptyValuesAndOutlivesChanges) {
    EXPECT_TRUE(SetUnique(u"Surname"_s, Uniqueness::Index).endsWith(u"Ёлкин (ID=2)\nЁлкин (ID=3)"));
    EXPECT_FALSE(IsFieldNullable(patients, u"Surname"_s));

    EXPECT_EQ(SetUnique(u"Card"_s, Uniqueness::Index), u"");
    EXPECT_EQ(Retype(u"Card"_s, u"Числовой"_s), u"");
    EXPECT_EQ(Retype(u"Card"_s, u"Текстовый"_s), u"");
    EXPECT_EQ(Change(u"Card"_s, [](FieldDesign& f) { f.name = u"CardNo"_s; }), u"");
    EXPECT_EQ(FindFieldIndex(patients, u"CardNo"_s).value().name, u"CardNo");
    Run(u"INSERT INTO tblMain (Surname) VALUES ('Без карты')"_s);
    EXPECT_THROW(Run(u"INSERT INTO tblMain (CardNo) VALUES ('12')"_s), DbError);

    EXPECT_EQ(SetUnique(u"CardNo"_s, Uniqueness::None), u"");
    Run(u"INSERT INTO tblMain (Surname) VALUES ('Тоже')"_s);
    EXPECT_EQ(Text(u"SELECT COUNT(*) FROM tblMain WHERE CardNo = ''"_s), u"4");
    EXPECT_FALSE(IsFieldNullable(patients, u"CardNo"_s));

    EXPECT_EQ(Retype(u"CardNo"_s, u"Большой текст"_s), u"");
    EXPECT_TRUE(SetUnique(u"CardNo"_s, Uniqueness::Index).contains(u"не могут быть уникальными"));
}

TEST_F(DesignOnServer, AnotherSignedInUserKeepsTheStructureAsItIs) {
    db.StoreOwnSetting(u"Concurrent"_s, u"1 2"_s);
    EXPECT_TRUE(Retype(u"Card"_s, u"Числовой"_s).contains(u"монопольный доступ"));
}

TEST_F(DesignOnServer, SoDoesTheSameUserOnAnotherMachine) {
    Connection other;
    database.Open(other);
    EXPECT_TRUE(Retype(u"Card"_s, u"Числовой"_s).contains(u"монопольный доступ"));
}

TEST_F(DesignOnServer, ATypedViewGoesUntranslatedAndARefusedOneLeavesTheOld) {
    EXPECT_FALSE(ChangeViewSQL(u"qdfAbove"_s, u"SELECT [ID] FROM [tblMain]"_s));
    EXPECT_EQ(Shown(), u"ID Card Surname SizeCalc");
    EXPECT_TRUE(ChangeViewSQL(u"qdfAbove"_s, u"SELECT \"ID\" -- the key\nFROM \"tblMain\""_s));
    EXPECT_EQ(Shown(), u"ID");
}

TEST_F(DesignOnServer, CommentsOfAViewDoNotSwallowItsCondition) {
    // The test server keeps the definitions of views in their descriptions.
    db.Con().ExecuteAsWritten(
        u"COMMENT ON VIEW \"qdfAbove\" IS $$/* it's /* AS */ old */ CREATE VIEW v AS "
        u"SELECT ID, '--' AS [/*] -- all\nFROM tblMain WHERE ID > 1$$"_s);
    EXPECT_EQ(GetViewDefinition(u"qdfAbove"_s).toStdString(),
              "SELECT ID, '--' AS [/*] FROM tblMain WHERE ID > 1");
}
