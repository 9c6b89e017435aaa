/*
 * Builds small tables and views with plain SQL in an in-memory database and compares what Schema
 * reads back from them. Each test first runs its CREATE statements through the database, then asks
 * FindTable or FindView and looks at the columns, key, indexes, defaults or view text. The fixture
 * gives each test a new database and a new Schema over it, so nothing is carried from one test to
 * the next.
 */
#include "data/schema.h"

#include "data/sqlite/database.h"
#include "util/values/adotype.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct SchemaTest : testing::Test {
    // Must stay above schema, which is built from it and destroyed before it.
    Database database{u":memory:"_s};
    Schema schema{database};
};

}  // namespace

TEST_F(SchemaTest, DeclaredTypesTellAdoTypeAndSize) {
    const struct {
        const char* declared;
        int type;
        int size;
    } cases[] = {
        {"TEXT(50)", Ado::VarWChar, 50},
        {"LONGTEXT", Ado::LongVarWChar, 536870910},
        {"INTEGER", Ado::Integer, 4},
        {"DOUBLE", Ado::Double, 8},
        {"CURRENCY", Ado::Currency, 8},
        {"DECIMAL", Ado::Decimal, 8},
        {"YESNO", Ado::Boolean, 2},
        {"DATETIME", Ado::Date, 8},
        {"LONGBINARY", Ado::LongVarBinary, 0},
        // Of other programs: a text without a size is never cut.
        {"varchar(20)", Ado::VarWChar, 20},
        {"TEXT", Ado::LongVarWChar, 536870910},
        {"", Ado::LongVarWChar, 536870910},
        {"BIGINT", Ado::Integer, 4},
        {"REAL", Ado::Double, 8},
        {"NUMERIC(10, 2)", Ado::Double, 8},
        {"BLOB", Ado::LongVarBinary, 0},
        {"Boolean", Ado::Boolean, 2},
        {"TIMESTAMP", Ado::Date, 8},
    };
    // Gives one column for each case, such as "f0 TEXT(50), f1 LONGTEXT". The case with the empty
    // type becomes a bare f11, which SQLite accepts as a column without a type.
    QByteArray columns;
    for (size_t i = 0; i < std::size(cases); ++i)
        columns += (i == 0 ? "f" : ", f") + QByteArray::number(int(i)) + ' ' + cases[i].declared;
    database.Run("CREATE TABLE t (" + columns + ")");

    // The table was created as t, so this lookup also shows that case does not matter.
    const SchemaTable* table = schema.FindTable(u"T");
    // An ASSERT, because the loop below indexes the columns by the number of the case.
    ASSERT_EQ(table->columns.size(), std::size(cases));
    for (size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_EQ(table->columns[i].type, cases[i].type) << cases[i].declared;
        EXPECT_EQ(table->columns[i].size, cases[i].size) << cases[i].declared;
    }
}

// Only a lone INTEGER PRIMARY KEY is another name for SQLite's rowid, so INT and a key of two
// columns fall back to rowid. A table WITHOUT ROWID has neither and gets an empty key. MSysKey
// serves as the key but is left out of the columns, hence 1 and not 2.
TEST_F(SchemaTest, EveryTableTellsWhatTellsItsRowsApart) {
    const struct {
        const char* sql;
        QStringView key;
        size_t columns;
    } cases[] = {
        {"(ID INTEGER PRIMARY KEY AUTOINCREMENT, a TEXT(5))", u"ID", 2},
        {"(MSysKey INTEGER PRIMARY KEY AUTOINCREMENT, a TEXT(5))", u"MSysKey", 1},
        {"(a INTEGER, b INTEGER, PRIMARY KEY (a, b))", u"rowid", 2},
        {"(a INT PRIMARY KEY)", u"rowid", 1},
        {"(a INTEGER PRIMARY KEY) WITHOUT ROWID", u"", 1},
    };
    for (const auto& [sql, key, columns] : cases) {
        // The name t is used again for each case, so the schema is cleared before the lookup that
        // has to describe the new table.
        schema.Clear();
        database.Run("DROP TABLE IF EXISTS t; CREATE TABLE t " + QByteArray(sql));
        const SchemaTable* table = schema.FindTable(u"t");
        EXPECT_EQ(table->key, key) << sql;
        EXPECT_EQ(table->columns.size(), columns) << sql;
        // True for the first case alone: with MSysKey hidden, the first column is a, which doesn't
        // count.
        EXPECT_EQ(table->columns.front().counter, table->key == u"ID") << sql;
    }
}

TEST_F(SchemaTest, OnlyWholeIndexesGiveAnOrder) {
    database.Run(
        "CREATE TABLE t (a, b, c);"
        "CREATE INDEX ab ON t (a, b);"
        "CREATE INDEX c ON t (c) WHERE c IS NOT NULL");
    // Only a can be sorted by an index of its own: b comes second in ab, and the index on c leaves
    // out the rows where c is NULL.
    const SchemaTable* table = schema.FindTable(u"t");
    EXPECT_TRUE(table->Find(u"a")->indexed);
    EXPECT_FALSE(table->Find(u"b")->indexed);
    EXPECT_FALSE(table->Find(u"c")->indexed);
}

TEST_F(SchemaTest, DefaultsReadAsTheDialectWritesThem) {
    database.Run(
        "CREATE TABLE t (a TEXT(9) DEFAULT '', b TEXT(9) DEFAULT 'O''Neil \"x\"', c INT DEFAULT -1,"
        " d INT, e INT DEFAULT NULL)");
    // A text default comes back in double quotes with its inner double quotes doubled and SQL's
    // doubled apostrophe made single. An empty text thus reads as two quotes and differs from no
    // default. DEFAULT NULL reads the same as none.
    const SchemaTable* table = schema.FindTable(u"t");
    EXPECT_EQ(table->columns[0].defaultValue, u"\"\"");
    EXPECT_EQ(table->columns[1].defaultValue, u"\"O'Neil \"\"x\"\"\"");
    EXPECT_EQ(table->columns[2].defaultValue, u"-1");
    EXPECT_EQ(table->columns[3].defaultValue, u"");
    EXPECT_EQ(table->columns[4].defaultValue, u"");
}

TEST_F(SchemaTest, ViewTextsComeBackWordForWord) {
    database.Run(
        "CREATE VIEW [qdf Ель] AS SELECT 'SELECT  ID,\n ''a'''' AS'' FROM [t]';"
        "CREATE VIEW [broken] AS SELECT 'SELECT a,';"
        "CREATE VIEW other(a) AS SELECT 'x' || 'y'");
    // The name is found in capitals, Cyrillic letters included, yet is reported as it was created.
    const SchemaView* view = schema.FindView(u"QDF ЕЛЬ");
    EXPECT_EQ(view->name, u"qdf Ель");
    // The view selects a single literal, and its content is the text: each pair of apostrophes
    // becomes one, while the double space and the line break stay.
    EXPECT_EQ(view->text, u"SELECT  ID,\n 'a'' AS' FROM [t]");
    EXPECT_TRUE(view->query);
    // The trailing comma keeps this text from being parsed, so the view is found but has no query.
    EXPECT_FALSE(schema.FindView(u"broken")->query);
    // Here the SELECT joins two literals, so the statement itself is the text, without the column
    // list of the view.
    EXPECT_EQ(schema.FindView(u"other")->text, u"SELECT 'x' || 'y'");
    EXPECT_FALSE(schema.FindTable(u"other"));
    EXPECT_FALSE(schema.FindView(u"t"));
}
