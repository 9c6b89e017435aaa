/*
 * Tests what the catalogue tells of tables, views, columns and indexes, and how it changes them.
 * Each test starts with a new file that holds tblMain with two rows, opened through two
 * connections. Changes go through the first one, by SQL or by the catalogue built on it, and the
 * second shows what another user of the file meets. Told and ToldIndexes put a table's schema into
 * one line, so that a test can compare it as a whole.
 */
#include "data/catalogue.h"

#include "data/connection.h"
#include "data/dberror.h"
#include "data/dbfile.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

/// Two users of one database.
struct CatalogueTest : testing::Test {
    // Members die in reverse order, so the connections let go of the file before the folder is
    // deleted. The catalogue needs its connection declared before it.
    QTemporaryDir folder;
    Connection connection;
    Connection other;
    Catalogue catalogue{connection};

    void SetUp() override {
        const QString path = folder.filePath(u"Клиника.mdb"_s);
        DbFile::Create(path);
        connection.Open(path);
        other.Open(path);
        Run(uR"(CREATE TABLE [tblMain] (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY,
            [City] TEXT(50) WITH COMP NOT NULL DEFAULT "", [Note] LONGTEXT WITH COMP NOT NULL
            DEFAULT "", [Age] INTEGER, [Sum] CURRENCY, [Dead] YESNO NOT NULL DEFAULT 0,
            [Born] DATETIME, [FacePic] LONGBINARY))"_s);
        // This row gets ID 1 and the next one ID 2. Many tests count on these numbers and on 3
        // being the next.
        Run(u"INSERT INTO tblMain (City, Age) VALUES ('Ржев', 5)"_s);
        Run(u"INSERT INTO tblMain (City, Age) VALUES ('Тверь', 7)"_s);
    }

    void Run(const QString& sql) { connection.Execute(sql); }

    /// "kind text" of the failure, or "".
    QString Failure(const std::function<void()>& work) {
        try {
            work();
        } catch (const DbError& error) {
            return error.KindName() + u' ' + error.Text();
        }
        return {};
    }
    QString Failure(const QString& sql) {
        return Failure([&] { Run(sql); });
    }

    /// "City TEXT 50 required "" | ..." as any reader of the catalogue sees it.
    QString Told(const QString& table) {
        QStringList columns;
        for (const SchemaColumn& column : catalogue.Columns(table)) {
            // The type is written as its number, so City gives "City 202 required = """. The size
            // is not told; tests read it from Columns.
            QString text = column.name + u' ' + QString::number(column.type);
            if (column.counter)
                text += u" counter"_s;
            if (!column.nullable)
                text += u" required"_s;
            if (!column.defaultValue.isEmpty())
                text += u" = "_s + column.defaultValue;
            columns += text;
        }
        return columns.join(u", "_s);
    }

    /// "City unique(City), PrimaryKey unique(ID)".
    QString ToldIndexes(const QString& table) {
        QStringList indexes;
        for (const CatalogueIndex& index : catalogue.Indexes(table))
            indexes += index.name + (index.unique ? u" unique("_s : u"("_s) +
                       index.columns.join(u' ') + u')';
        return indexes.join(u", "_s);
    }

    bool IsWhole() {
        // SQLite answers with the single row "ok" when tables and indexes agree, and with a
        // description of the damage otherwise. The statement goes to the file directly, past the
        // SQL of Connection.
        Statement check(connection.File(), "PRAGMA integrity_check");
        return check.Step() && check.Text(0) == u"ok";
    }
};

}  // namespace

TEST_F(CatalogueTest, TellsWhatWasDeclared) {
    // The key columns are not declared NOT NULL but are told as required, because they form the
    // primary key. Word has no length and gets 255.
    Run(u"CREATE TABLE _tblLinks (MainID INTEGER, SubID LONG, Price DECIMAL DEFAULT -1.5, "
        u"Word TEXT, CONSTRAINT PrimaryKey PRIMARY KEY (MainID, SubID))"_s);
    Run(u"CREATE VIEW [qdfЁлки] AS SELECT City FROM tblMain;"_s);

    EXPECT_EQ(Told(u"TBLMAIN"_s),
              u"ID 3 counter required, City 202 required = \"\", Note 203 required = \"\", Age 3, "
              u"Sum 6, Dead 11 required = 0, Born 7, FacePic 205"_s);
    EXPECT_EQ(catalogue.Columns(u"tblMain"_s)[1].size, 50);
    EXPECT_EQ(Told(u"_tblLinks"_s),
              u"MainID 3 required, SubID 3 required, Price 14 = -1.5, Word 202"_s);
    EXPECT_EQ(catalogue.Columns(u"_tblLinks"_s)[3].size, 255);
    EXPECT_EQ(ToldIndexes(u"tblMain"_s), u"PrimaryKey unique(ID)"_s);
    EXPECT_EQ(ToldIndexes(u"_tblLinks"_s), u"PrimaryKey unique(MainID SubID)"_s);

    QStringList names;
    for (const CatalogueTable& table : catalogue.Tables())
        names += table.name + u' ' + table.type;
    // Views and system tables are listed too. The order ignores letter case: "_" comes after a
    // capital M but before a small one, so _tblLinks is first.
    EXPECT_EQ(names,
              QStringList({u"_tblLinks TABLE"_s, u"MSysIdentity SYSTEM TABLE"_s,
                           u"MSysWrites SYSTEM TABLE"_s, u"qdfЁлки VIEW"_s, u"tblMain TABLE"_s}));
    // The name is found although Ё differs in case, which SQLite's own case folding, limited to
    // ASCII, would not manage. The closing semicolon is not part of the text.
    EXPECT_EQ(catalogue.ViewText(u"qdfёлки"_s), u"SELECT City FROM tblMain"_s);
}

TEST_F(CatalogueTest, RefusesWhatTheSchemaDoesNotAllow) {
    Run(u"CREATE VIEW qdfMain AS SELECT ID, City FROM tblMain"_s);
    Run(u"CREATE INDEX City ON tblMain (City)"_s);
    struct Case {
        // The expected failure is only the beginning of the message, so a bare kind such as
        // "noField" is enough.
        QString sql;
        QString failure;
    };
    // Tables and views share one set of names, and letter case does not make a name different.
    // DROP TABLE refuses a view and DROP VIEW a table. A NOT NULL INTEGER column without a default
    // is refused because the two rows would have no value for it.
    const Case cases[] = {
        {u"CREATE TABLE TBLmain (ID AutoIncrement)"_s, u"syntax Таблица или запрос 'TBLmain'"_s},
        {u"CREATE TABLE qdfmain (ID AutoIncrement)"_s, u"syntax Таблица или запрос 'qdfmain'"_s},
        {u"CREATE VIEW tblMAIN AS SELECT 1"_s, u"syntax Таблица или запрос 'tblMAIN'"_s},
        {u"CREATE VIEW q AS SELECT Street FROM tblMain"_s, u"noField"_s},
        {u"CREATE TABLE t (Имя TEXT, ИМЯ TEXT)"_s, u"syntax"_s},
        {u"CREATE TABLE t (N INTEGER DEFAULT 'семь')"_s, u"mismatch"_s},
        {u"DROP TABLE qdfMain"_s, u"noTable"_s},
        {u"DROP VIEW tblMain"_s, u"noTable"_s},
        {u"DROP TABLE tblNone"_s, u"noTable"_s},
        {u"ALTER TABLE tblNone ADD COLUMN N INTEGER"_s, u"noTable"_s},
        {u"ALTER TABLE tblMain ADD COLUMN CITY TEXT"_s, u"syntax"_s},
        {u"ALTER TABLE tblMain ADD COLUMN N INTEGER NOT NULL"_s, u"required"_s},
        {u"ALTER TABLE tblMain DROP COLUMN Street"_s, u"noField"_s},
        {u"ALTER TABLE tblMain DROP COLUMN city"_s,
         u"syntax Поле 'City' нельзя удалить: оно входит в индекс 'City'"_s},
        {u"ALTER TABLE tblMain DROP COLUMN ID"_s,
         u"syntax Поле 'ID' нельзя удалить: оно входит в индекс 'PrimaryKey'"_s},
        {u"CREATE INDEX CITY ON tblMain (Age)"_s, u"syntax"_s},
        {u"CREATE INDEX i ON tblMain (Street)"_s, u"noField"_s},
        {u"DROP INDEX PrimaryKey ON tblMain"_s, u"syntax"_s},
    };
    // The schema is noted before the refusals and compared after them, so a statement that fails
    // halfway and leaves something behind is noticed.
    const QString before = Told(u"tblMain"_s) + ToldIndexes(u"tblMain"_s);
    const size_t tables = catalogue.Tables().size();
    for (const auto& [sql, failure] : cases)
        EXPECT_TRUE(Failure(sql).startsWith(failure))
            << sql.toStdString() << "\n  " << Failure(sql).toStdString();
    EXPECT_EQ(Told(u"tblMain"_s) + ToldIndexes(u"tblMain"_s), before);
    EXPECT_EQ(catalogue.Tables().size(), tables);
}

TEST_F(CatalogueTest, UniqueIndexesKnowLetterCaseAndIgnoreNull) {
    // Row 3 differs from row 1 only in letter case, so the unique index can't be built, and no
    // trace of it may remain.
    Run(u"INSERT INTO tblMain (City) VALUES ('РЖЕВ')"_s);
    EXPECT_TRUE(Failure(u"CREATE UNIQUE INDEX City ON tblMain (City) WITH IGNORE NULL"_s)
                    .startsWith(u"duplicate"_s));
    EXPECT_EQ(ToldIndexes(u"tblMain"_s), u"PrimaryKey unique(ID)"_s);

    Run(u"DELETE FROM tblMain WHERE ID = 3"_s);
    Run(u"CREATE UNIQUE INDEX City ON tblMain (City) WITH IGNORE NULL"_s);
    // An index may bear the name of its table. ToldIndexes doesn't show that Born is descending.
    Run(u"CREATE UNIQUE INDEX tblMain ON tblMain (Age, Born DESC)"_s);
    EXPECT_TRUE(Failure(u"INSERT INTO tblMain (City) VALUES ('ржев')"_s)
                    .contains(u"в индексе 'City' таблицы 'tblMain'"_s));
    // Both rows have Null in Age and Born; Nulls never equal each other in a unique index, so the
    // second row is accepted too.
    Run(u"INSERT INTO tblMain (City, Age) VALUES ('a', Null)"_s);
    Run(u"INSERT INTO tblMain (City, Age) VALUES ('b', Null)"_s);
    catalogue.DeleteIndex(u"tblMain"_s, u"city"_s);
    EXPECT_EQ(ToldIndexes(u"tblMain"_s), u"PrimaryKey unique(ID), tblMain unique(Age Born)"_s);
}

TEST_F(CatalogueTest, ViewsOutliveTheirFields) {
    // The odd spaces, the line break and both kinds of quotes must come back as written, and the
    // semicolon inside the quotes must not end the statement.
    const QString text = u"SELECT [ID] , City&'; '   & \"it's\" AS X\r\nFROM tblMain"_s;
    Run(u"CREATE VIEW qdfMain AS "_s + text);
    // A view does not protect the fields it uses: the column goes, and only reading the view
    // fails, naming the field.
    Run(u"ALTER TABLE tblMain DROP COLUMN City"_s);
    EXPECT_TRUE(Failure(u"SELECT * FROM qdfMain"_s).contains(u"'City'"_s));
    Run(u"ALTER TABLE tblMain ADD COLUMN [City] INTEGER"_s);
    // The new City is Null in the old rows, and "&" takes Null as empty text, which leaves ";
    // it's". The view works again without being created anew.
    EXPECT_EQ(connection.QueryValue(u"SELECT X FROM qdfMain"_s), u"; it's"_s);
    EXPECT_EQ(catalogue.ViewText(u"qdfMain"_s), text);
}

TEST_F(CatalogueTest, NullabilityChangesForEverybodyAtOnce) {
    const QString insert = u"INSERT INTO tblMain (City) VALUES (Null)"_s;
    EXPECT_THROW(other.Execute(insert), DbError);
    catalogue.SetNullable(u"tblMain"_s, u"City"_s, true);
    // The second connection was open all the time and must notice the change without opening the
    // file again.
    other.Execute(insert);
    // The row just inserted holds Null, so the column can't become required until that row is
    // given a value.
    EXPECT_TRUE(Failure([&] {
                    catalogue.SetNullable(u"tblMain"_s, u"City"_s, false);
                }).startsWith(u"required"_s));
    other.Execute(u"UPDATE tblMain SET City = '' WHERE City IS NULL"_s);
    {
        // Never committed, so the end of the block rolls the change back. The same insert fails
        // inside the block and succeeds after it.
        Transaction undone(connection);
        catalogue.SetNullable(u"tblMain"_s, u"City"_s, false);
        EXPECT_THROW(Run(insert), DbError);
    }
    Run(insert);
    EXPECT_TRUE(IsWhole());
}

TEST_F(CatalogueTest, AnotherDefaultLeavesRowsAsTheyAre) {
    // A YESNO column may be added as NOT NULL without a default although rows exist, unlike the
    // INTEGER one in the test of refusals.
    Run(u"ALTER TABLE tblMain ADD COLUMN Visible YESNO NOT NULL"_s);
    Run(u"ALTER TABLE tblMain ADD COLUMN Visits INTEGER"_s);
    catalogue.SetDefault(u"tblMain"_s, u"Visible"_s, u"True"_s);
    catalogue.SetDefault(u"tblMain"_s, u"Visits"_s, u"3"_s);
    catalogue.SetDefault(u"tblMain"_s, u"City"_s, u"\"Ё'\""_s);
    Run(u"INSERT INTO tblMain (Age) VALUES (1)"_s);
    // Only the new row has the value; the two older ones keep what they had when the default
    // changed.
    EXPECT_EQ(connection.QueryValue(u"SELECT COUNT(*) FROM tblMain WHERE Visible = True"_s), 1);
    EXPECT_EQ(connection.QueryValue(u"SELECT COUNT(*) FROM tblMain WHERE Visits = 3"_s), 1);
    EXPECT_EQ(connection.QueryValue(u"SELECT City FROM tblMain WHERE ID = 3"_s), u"Ё'"_s);
    // The default is kept as the expression that was given, quotes included, while the row holds
    // its value Ё'.
    EXPECT_EQ(catalogue.Columns(u"tblMain"_s)[1].defaultValue, u"\"Ё'\""_s);
    // An empty text takes the default away.
    catalogue.SetDefault(u"tblMain"_s, u"Visits"_s, {});
    EXPECT_EQ(catalogue.Columns(u"tblMain"_s).back().defaultValue, QString());
}

TEST_F(CatalogueTest, MovedColumnsKeepRowsKeysCounterAndIndexes) {
    Run(u"CREATE UNIQUE INDEX City ON tblMain (City)"_s);
    Run(u"CREATE VIEW qdfMain AS SELECT * FROM tblMain"_s);
    Run(u"INSERT INTO tblMain (ID, City) VALUES (40, 'x')"_s);
    // Only row 2 is left, but the counter has already reached 40.
    Run(u"DELETE FROM tblMain WHERE ID IN (1, 40)"_s);
    // Places are counted from 1, so Born comes right after ID. The 100 below lies past the end and
    // means the last place.
    catalogue.SetPosition(u"tblMain"_s, u"Born"_s, 2);
    catalogue.SetPosition(u"tblMain"_s, u"Note"_s, 100);
    EXPECT_EQ(Told(u"tblMain"_s),
              u"ID 3 counter required, Born 7, City 202 required = \"\", Age 3, Sum 6, "
              u"Dead 11 required = 0, FacePic 205, Note 203 required = \"\""_s);
    // Read through the other connection, by the view and with a different letter case, to show
    // that rows, view and comparison survived the move.
    EXPECT_EQ(other.QueryValue(u"SELECT Age FROM qdfMain WHERE ID = 2 AND City = 'тверь'"_s), 7);
    EXPECT_EQ(ToldIndexes(u"tblMain"_s), u"PrimaryKey unique(ID), City unique(City)"_s);
    Run(u"INSERT INTO tblMain (City) VALUES ('y')"_s);
    // The counter goes on from 40. Had it been lost with the move, the next key after row 2 would
    // be 3.
    EXPECT_EQ(connection.Identity(), 41);
    // What was written anew is still ours to edit in place.
    catalogue.SetNullable(u"tblMain"_s, u"City"_s, true);
    EXPECT_TRUE(IsWhole());
}

TEST_F(CatalogueTest, ATableWithoutCounterGetsOneWithItsRows) {
    Run(u"CREATE TABLE tblList (Word TEXT(20))"_s);
    Run(u"INSERT INTO tblList (Word) VALUES ('a')"_s);
    EXPECT_EQ(Told(u"tblList"_s), u"Word 202"_s);
    EXPECT_EQ(ToldIndexes(u"tblList"_s), QString());
    // The row that is already there must get a number, so 'a' becomes row 1. The new column takes
    // the last place.
    Run(u"ALTER TABLE tblList ADD COLUMN ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY"_s);
    EXPECT_EQ(Told(u"tblList"_s), u"Word 202, ID 3 counter required"_s);
    EXPECT_EQ(connection.QueryValue(u"SELECT Word FROM tblList WHERE ID = 1"_s), u"a"_s);
}

TEST_F(CatalogueTest, TablesOfOtherProgramsChangeToo) {
    // Made by plain SQLite statements, past Connection, so the table has neither the type names
    // nor the index names that this program writes.
    connection.File().Run(
        "create table foreign1 (id integer primary key, name varchar(20) unique, n int default 4);"
        "insert into foreign1 (id, name) values (7, 'a');"
        "create index byN on foreign1 (n)");
    catalogue.SetNullable(u"foreign1"_s, u"name"_s, false);
    EXPECT_EQ(Told(u"foreign1"_s), u"id 3 counter required, name 202 required, n 3 = 4"_s);
    // The key is told as PrimaryKey, and the unique constraint, which was given no name, is told
    // by the name of its column.
    EXPECT_EQ(ToldIndexes(u"foreign1"_s), u"PrimaryKey unique(id), byN(n), name unique(name)"_s);
    // 'A' finds 'a', though SQLite by default tells the two apart. The unique constraint checked
    // below ignores letter case as well.
    EXPECT_EQ(connection.QueryValue(u"SELECT id FROM foreign1 WHERE name = 'A' AND n = 4"_s), 7);
    EXPECT_TRUE(Failure(u"INSERT INTO foreign1 (name) VALUES ('A')"_s).startsWith(u"duplicate"_s));
}

TEST_F(CatalogueTest, ARenamedColumnKeepsItsPlaceValuesAndIndexes) {
    Run(u"CREATE UNIQUE INDEX City_Age ON tblMain (City, Age)"_s);
    catalogue.EnsureIndexed(u"tblMain"_s, u"Born"_s);
    // The other connection reads the column under its old name first, so the query after the
    // renaming has to notice the new schema.
    other.QueryValue(u"SELECT City FROM tblMain"_s);
    catalogue.RenameColumn(u"tblMain"_s, u"City"_s, u"Town"_s);
    catalogue.RenameColumn(u"tblMain"_s, u"Born"_s, u"Birth"_s);

    EXPECT_TRUE(catalogue.Columns(u"tblMain"_s)[1].name == u"Town");
    EXPECT_EQ(other.QueryValue(u"SELECT Age FROM tblMain WHERE Town = 'тверь'"_s).toInt(), 7);
    // The index name follows the column: City_Age becomes Town_Age.
    EXPECT_TRUE(catalogue.Indexes(u"tblMain"_s).back().name == u"Town_Age");
    EXPECT_TRUE(Failure([&] {
                    // Row 1 already holds this pair, so the unique index must still be at work
                    // after the renaming.
                    Run(u"INSERT INTO tblMain (Town, Age) VALUES ('Ржев', 5)"_s);
                }).startsWith(u"duplicate"));
    // Town can't become "age", because Age exists and letter case doesn't count.
    EXPECT_FALSE(
        Failure([&] { catalogue.RenameColumn(u"tblMain"_s, u"Town"_s, u"age"_s); }).isEmpty());
    // Born was passed to EnsureIndexed, yet the renamed column can be dropped, while a column in
    // an index made by CREATE INDEX is refused in the test above.
    Run(u"ALTER TABLE tblMain DROP COLUMN Birth"_s);
    Statement check(connection.File(), "PRAGMA integrity_check");
    EXPECT_TRUE(check.Step() && check.Text(0) == u"ok");
}

TEST_F(CatalogueTest, ARetypedColumnConvertsAllValuesOrNone) {
    // Rows 1 and 2 get the empty default, row 3 '0012' and row 4 a word that is no number.
    Run(u"ALTER TABLE tblMain ADD COLUMN Code TEXT(9) NOT NULL DEFAULT \"\""_s);
    Run(u"CREATE INDEX Code ON tblMain (Code)"_s);
    Run(u"INSERT INTO tblMain (Code) VALUES ('0012')"_s);
    Run(u"INSERT INTO tblMain (Code) VALUES ('нет')"_s);
    // The catalogue takes a whole column declaration, name included. The result is the failure
    // text, empty on success.
    const auto retype = [&](const QString& type) {
        return Failure([&] { catalogue.RetypeColumn(u"tblMain"_s, u"[Code] "_s + type); });
    };
    const auto code = [&](int id) {
        return other.QueryValue(u"SELECT Code FROM tblMain WHERE ID = %1"_s.arg(id));
    };
    const QString refusal = retype(u"INTEGER"_s);
    // The refusal names both the value and its row, so that a user can find what to correct. Row 3
    // must still have its leading zeros, which shows that nothing was converted.
    EXPECT_TRUE(refusal.contains(u"нет") && refusal.contains(u"ID=4")) << refusal.toStdString();
    EXPECT_TRUE(code(3).toString() == u"0012");

    Run(u"DELETE FROM tblMain WHERE ID = 4"_s);
    // The first INTEGER turns "0012" into 12, and no later type brings the zeros back. Each step
    // starts from the result of the one before.
    for (const QString& type : {u"INTEGER"_s, u"LONGTEXT"_s, u"INTEGER"_s, u"DOUBLE"_s})
        ASSERT_TRUE(retype(type).isEmpty());
    EXPECT_EQ(code(3).toDouble(), 12);
    // The empty texts of rows 1 and 2 can't be numbers and became Null. The NOT NULL text below
    // turns them into empty texts again.
    EXPECT_EQ(other.QueryValue(u"SELECT COUNT(*) FROM tblMain WHERE Code IS NULL"_s).toInt(), 2);
    ASSERT_TRUE(retype(u"TEXT(9) NOT NULL DEFAULT \"\""_s).isEmpty());
    EXPECT_TRUE(code(3).toString() == u"12");
    EXPECT_EQ(other.QueryValue(u"SELECT COUNT(*) FROM tblMain WHERE Code = ''"_s).toInt(), 2);
    EXPECT_TRUE(catalogue.Indexes(u"tblMain"_s).back().name == u"Code");
    Run(u"INSERT INTO tblMain (Age) VALUES (1)"_s);
    // Row 4 was deleted but its number stays used, so the counter has survived all the
    // conversions.
    EXPECT_EQ(connection.Identity(), 5);
    Statement check(connection.File(), "PRAGMA integrity_check");
    EXPECT_TRUE(check.Step() && check.Text(0) == u"ok");
}
