#include "db/schema/indexes.h"

#include "db/currenterror.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/schema/columns.h"

using namespace Qt::StringLiterals;

namespace {

struct Indexes : Practice {
    Indexes() {
        db.Con().Execute(
            u"CREATE TABLE tblCities (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY "
            u"KEY, City TEXT(50) WITH COMP NOT NULL DEFAULT \"\", Region TEXT(50) "
            u"WITH COMP NOT NULL DEFAULT \"\", People INTEGER)"_s);
        for (const QString& values :
             {u"'Ржев', 'Тверь', 1"_s, u"'', '', Null"_s, u"'', '', Null"_s})
            db.Con().Execute(
                u"INSERT INTO tblCities (City, Region, People) VALUES (%1)"_s.arg(values));
    }
    /// The values of a field; Null as "-".
    QString Values(const QString& field) {
        QStringList values;
        for (int id = 1; id <= 3; ++id)
            values +=
                Value(u"SELECT IIf(IsNull(%1), '-', %1) FROM tblCities WHERE ID = %2"_s.arg(field)
                          .arg(id))
                    .toString();
        return values.join(u'|');
    }

    const QString table = u"tblCities"_s;
    MessageLog messages;
};

}  // namespace

TEST_F(Indexes, IgnoreEmptyValuesAndGiveThemBack) {
    const QStringList fields = {u"City"_s, u"Region"_s, u"People"_s};
    EXPECT_TRUE(CreateUniqueIndex(table, fields));
    EXPECT_TRUE(CreateUniqueIndex(table, {u"Region"_s}));
    const QString begun = u"Создаем уникальный индекс..."_s;
    EXPECT_EQ(
        messages.statuses,
        QStringList({begun, u"Уникальный индекс City_Region_People успешно создан"_s, u"Готово"_s,
                     begun, u"Уникальный индекс успешно создан"_s, u"Готово"_s}));
    EXPECT_EQ(Values(u"City"_s), u"Ржев|-|-");

    EXPECT_TRUE(DeleteIndex(table, u"City"_s));
    EXPECT_EQ(Values(u"City"_s), u"Ржев||");
    EXPECT_EQ(Values(u"Region"_s), u"Тверь|-|-") << "still unique by itself";
    EXPECT_EQ(Values(u"People"_s), u"1|-|-") << "a number may always be missing";
    EXPECT_FALSE(IsFieldNullable(table, u"City"_s));
    EXPECT_TRUE(IsFieldNullable(table, u"Region"_s));
    EXPECT_TRUE(IsFieldNullable(table, u"People"_s));
}

TEST_F(Indexes, OfRepeatedValuesAreRefusedAndNothingChanges) {
    db.Con().Execute(u"INSERT INTO tblCities (City) VALUES ('РЖЕВ')"_s);
    EXPECT_FALSE(CreateUniqueIndex(table, {u"City"_s}));
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::Duplicate);
    EXPECT_EQ(messages.statuses, QStringList({u"Создаем уникальный индекс..."_s, u"Готово"_s}));
    EXPECT_FALSE(HasUniqueIndex(table, u"City"_s));
    EXPECT_FALSE(IsFieldNullable(table, u"City"_s));
    EXPECT_EQ(Values(u"City"_s), u"Ржев||");
}

TEST_F(Indexes, GoWithTheirFieldButNeverTheKey) {
    ASSERT_TRUE(CreateUniqueIndex(table, {u"ID"_s, u"City"_s}));
    DeleteFieldIndexes(table, u"ID"_s);
    EXPECT_FALSE(HasUniqueIndex(table, u"City"_s));
    EXPECT_TRUE(HasUniqueIndex(table, u"ID"_s));
    EXPECT_TRUE(SetFieldOrder(table, u"People"_s, 1));
    EXPECT_EQ(GetFieldPosition(table, u"People"_s), 1);
    EXPECT_EQ(Values(u"People"_s), u"1|-|-");
}
