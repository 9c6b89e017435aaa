/*
 * Makes a new database file out of the open one and checks what goes along, what is left behind
 * and when the request is refused. The fixture fills the source db; Make writes target from it and
 * opens the result as made, on which the tests run their queries. Several tests go through
 * recreate false and true, because both ways must give the same result. The made connection is
 * closed before target is written again or its bytes are read, and messages collects what the user
 * would have been told.
 */
#include "db/upkeep/newdatabase.h"

#include "db/fulldisk.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/upkeep/compaction.h"
#include "util/files/paths.h"

#include <QDir>
#include <QFile>

#include <filesystem>

using namespace Qt::StringLiterals;

namespace {

QByteArray BytesOf(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

struct NewDb : Practice {
    // The keys 3 and 8 leave gaps, so a next key of 9 shows that counting went on, and 1 that it
    // began anew. The name Иванова also stands in two filters, from which it must disappear.
    NewDb() {
        Run({u"INSERT INTO tblMain (ID, Name, Born) VALUES (3, 'Иванова', #1970-02-03#)"_s,
             u"INSERT INTO tblMain (ID, Name) VALUES (8, 'Петров')"_s,
             u"INSERT INTO tblVisits (ID, MainID, Notes) VALUES (5, 3, 'Тайный диагноз')"_s});
        Set(u"1.qdfMain.Filters"_s, u"|-1|И||Имя|Содержит||~|-1|И||Имя|=|Иванова|"_s);
        Set(u"2.qdfMain.Filters"_s, u"Иванова"_s);
        Set(u"tblMain.Caption"_s, u"Пациенты"_s);
    }
    ~NewDb() override { db.CloseConnection(); }

    void Run(const QStringList& statements) {
        for (const QString& sql : statements)
            db.Con().Execute(sql);
    }
    /// Makes the database and opens it as `made`.
    void Make(const QStringList& clearTables, bool recreate) {
        // An earlier result may still be open here from the previous pass. ASSERT_TRUE leaves this
        // helper and not the calling test, so after a failed creation made stays closed while the
        // test goes on.
        made.Close();
        ASSERT_TRUE(CreateAccessDb({target, clearTables, recreate}))
            << messages.errors.join(u' ').toStdString();
        made.Open(target);
    }
    // Finds the next key by really adding a row, which then stays in the table.
    qint64 NextKey(const QString& table, const QString& field) {
        made.Execute(u"INSERT INTO %1 (%2) VALUES (NULL)"_s.arg(table, field));
        return made.Identity();
    }

    DataFolderForTests dataFolder{folder.path()};
    const QString target = folder.filePath(u"Новая.mdb"_s);
    MessageLog messages;
    Connection made;
};

}  // namespace

TEST_F(NewDb, KeepsStructureSettingsAndKeysButNoTraceOfClearedRows) {
    // Unusual permissions are set on the source, so that the comparison below can't succeed merely
    // because both files got the default ones.
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner);
    for (const bool recreate : {false, true}) {
        SCOPED_TRACE(recreate);
        QFile::remove(target);
        Make({u"tblVisits"_s}, recreate);
        EXPECT_EQ(messages.questions.last(),
                  u"Новая база данных \"%1\" успешно создана. Открыть её?"_s.arg(target));
        EXPECT_EQ(made.QueryValue(u"SELECT NameCalc FROM qdfMain WHERE ID = 8"_s), 6);
        EXPECT_EQ(made.QueryValue(u"SELECT ID FROM tblMain WHERE Born = #1970-02-03#"_s), 3);
        // Left are the caption and the first filter, cut down to its condition without a value.
        // The condition after the tilde named Иванова and is gone, as is the whole second filter.
        EXPECT_EQ(made.QueryValue(u"SELECT COUNT(*) FROM tblSettings"_s), 2) << "no filters";
        EXPECT_EQ(made.QueryValue(u"SELECT SettingValue FROM tblSettings WHERE SettingName LIKE "
                                  u"'%.Filters'"_s),
                  u"|-1|И||Имя|Содержит||"_s);
        EXPECT_EQ(NextKey(u"tblVisits"_s, u"Notes"_s), 1);
        EXPECT_EQ(NextKey(u"tblMain"_s, u"Name"_s), 9);
        made.Close();
        // Deleted rows can leave their text in free pages of a database file, so the raw bytes are
        // searched and not the table.
        EXPECT_FALSE(BytesOf(target).contains("Тайный диагноз"));
        EXPECT_EQ(QFile::permissions(target), QFile::permissions(path));
        EXPECT_EQ(QDir(folder.path()).entryList({u"*tempdb*"_s}), QStringList());
    }
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblVisits"_s), 1);
    EXPECT_EQ(db.DbName(), path);
}

// Visit 5 still points to patient 3 when tblMain alone is cleared. The numbering must then go on
// at 9, or some new patient would get the number 3 and that visit with it. With both tables
// cleared no visit is left to inherit, and the keys begin at 1.
TEST_F(NewDb, GivesNoNewPatientTheVisitsOfAClearedOne) {
    for (const bool recreate : {false, true}) {
        Make({u"tblMain"_s}, recreate);
        EXPECT_EQ(NextKey(u"tblMain"_s, u"Name"_s), 9) << recreate;
        Make({u"tblMain"_s, u"tblVisits"_s}, recreate);
        EXPECT_EQ(NextKey(u"tblMain"_s, u"Name"_s), 1) << recreate;
    }
}

// The 4 before a setting's name is the number of a user. His two rules stay when patients are
// cleared but go with tblUsers, since keys that begin anew would hand them to whoever becomes
// number 4.
TEST_F(NewDb, GivesNoNewUserTheRulesOfAClearedOne) {
    Set(u"4.FieldsPermissions"_s, u"tblMain|City|NO"_s);
    Set(u"4.RecordsPermissions"_s, u"tblMain|City|=|Тверь|NO"_s);
    const QString count = u"SELECT COUNT(*) FROM tblSettings WHERE SettingName LIKE '4.%'"_s;
    for (const bool recreate : {false, true}) {
        Make({u"tblMain"_s}, recreate);
        EXPECT_EQ(made.QueryValue(count), 2) << recreate;
        Make({u"tblUsers"_s}, recreate);
        EXPECT_EQ(made.QueryValue(count), 0) << recreate;
    }
}

TEST_F(NewDb, RebuiltTellsWhatItCouldNotTakeAlong) {
    // The order matters: qdfBroken has to be created while Price still exists, and dropping the
    // column afterwards leaves a view that can't be opened.
    Run({u"CREATE UNIQUE INDEX Town ON tblMain (City)"_s,
         u"CREATE INDEX Pair ON tblMain (Name, Born)"_s,
         u"CREATE VIEW qdfAbove AS SELECT * FROM [qdfMain]"_s,
         u"CREATE VIEW qdfBroken AS SELECT Price FROM tblVisits"_s,
         u"ALTER TABLE tblVisits DROP COLUMN Price"_s});
    db.Cat().EnsureIndexed(u"tblVisits"_s, u"MainID"_s);
    // As another program may have written them.
    db.Con().File().Run(
        "INSERT INTO tblMain (ID, Name) VALUES (20, printf('%.60c', 'x'));"
        "INSERT INTO tblMain (ID, Name, Born) VALUES (21, 'Сидоров', 'весной')");
    Make({}, true);

    // All four rows arrive: 3, 8, 20 and 21. The 2 records told of below are those changed on the
    // way: the name of 60 letters is cut to 50, and the date 'весной' becomes NULL.
    EXPECT_EQ(made.QueryValue(u"SELECT COUNT(*) FROM qdfAbove WHERE City IS NULL"_s), 4);
    EXPECT_EQ(made.QueryValue(u"SELECT NameCalc FROM qdfMain WHERE ID = 20"_s), 50);
    EXPECT_EQ(made.QueryValue(u"SELECT ID FROM tblMain WHERE Name = 'Сидоров' AND Born IS NULL"_s),
              21);
    // One City for all rows must break the unique index Town, which shows that it came along. The
    // index Pair over two fields did not and is named in the message.
    EXPECT_THROW(made.Execute(u"UPDATE tblMain SET City = 'Ржев'"_s), DbError);
    EXPECT_TRUE(made.CurrentSchema().FindTable(u"tblVisits")->Find(u"MainID")->indexed);
    const QString told = messages.questions.last();
    for (const QString& part : {u"Представления qdfBroken не"_s, u"записей: tblMain — 2."_s,
                                u"индексы: tblMain (Name, Born)."_s})
        EXPECT_TRUE(told.contains(part)) << told.toStdString();
}

TEST_F(NewDb, IsRefusedWhereItWouldDoHarmOrCannotLie) {
    // A hard link is the same file under another path, so comparing paths alone would not reveal
    // that the source is about to be overwritten.
    const QString link = folder.filePath(u"link.mdb"_s);
    std::filesystem::create_hard_link(path.toStdString(), link.toStdString());
    for (const QString& wrong : {path, link, folder.filePath(u"База.ldb"_s), folder.path(),
                                 folder.filePath(u"нет/Новая.mdb"_s)})
        EXPECT_FALSE(CreateAccessDb({wrong, {u"tblMain"_s}})) << wrong.toStdString();
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 2);

    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    EXPECT_FALSE(CreateAccessDb({target, {u"tblUsers"_s}}));
    db.CloseConnection();
    EXPECT_FALSE(CreateAccessDb({target}));
    EXPECT_FALSE(QFile::exists(target));
    // Five wrong paths, one user without the rights and one closed database make seven refusals,
    // and seven boxes.
    EXPECT_EQ(messages.boxes.size(), 7);
}

TEST_F(NewDb, ThatFailsLeavesTheOldFileAndSaysWhy) {
    Make({}, false);
    made.Close();
    const QByteArray old = BytesOf(target);
    messages.questions.clear();
    for (const bool recreate : {false, true}) {
        // This object lives for one pass of the loop, so the third attempt below fails through the
        // trigger alone.
        const FullDisk full(8192);
        EXPECT_FALSE(CreateAccessDb({target, {}, recreate}));
    }
    db.Con().File().Run(
        "CREATE TRIGGER keep BEFORE DELETE ON tblMain BEGIN SELECT RAISE(ABORT, 'no'); END");
    EXPECT_FALSE(CreateAccessDb({target, {u"tblVisits"_s, u"tblMain"_s}}));

    // Two passes and the blocked clearing make three errors. The last one lists tblMain but not
    // tblVisits, because the trigger stops deletions in tblMain only.
    ASSERT_EQ(messages.errors.size(), 3);
    EXPECT_TRUE(messages.errors.last().contains(u"очистить таблицы: tblMain."));
    EXPECT_EQ(messages.questions, QStringList());
    EXPECT_TRUE(BytesOf(target) == old);
    EXPECT_EQ(QDir(folder.path()).entryList({u"*tempdb*"_s}), QStringList());
}

TEST_F(NewDb, ClearingWaitsForOthersAndLeavesNoTraceEvenWithoutCompaction) {
    // A second connection to the same file stands for another user. ClearDb must refuse while it
    // is open and leave the visit in place.
    made.Open(path);
    EXPECT_FALSE(ClearDb({u"tblVisits"_s}));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblVisits"_s), 1);
    made.Close();

    // Here the row goes by plain SQL, without ClearDb, and its text must still be gone from the
    // file once the connection is closed.
    Run({u"DELETE FROM tblVisits"_s});
    db.CloseConnection();
    EXPECT_FALSE(BytesOf(path).contains("Тайный диагноз"));
}
