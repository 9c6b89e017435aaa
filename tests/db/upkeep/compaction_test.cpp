/*
 * Checks compacting the database file and clearing its tables. The fixture fills the file with 200
 * long visits and one patient, and the tests then compare file size, row counts and messages
 * before and after CompactDb or ClearDb. Both need the database to themselves or the user's
 * consent in some cases, so other connections, answers and a full disk are played through.
 * Whatever fails must leave the data whole and the database open.
 */
#include "db/upkeep/compaction.h"

#include "db/fulldisk.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "util/files/paths.h"
#include "util/values/clock.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

struct Compaction : Practice {
    // Remembers whether the grid is open, so that a test can see that it was opened again after
    // the work.
    struct Grids : FakeHost {
        void CloseCurrentGrid() override { open = false; }
        void OpenCurrentGrid() override { open = true; }
        bool open = true;
    };

    Compaction() {
        const QString row = u"INSERT INTO tblVisits (MainID, Notes) VALUES (1, '%1')"_s;
        // One transaction for all the rows, since otherwise SQLite would commit to disk after each
        // of the 200 inserts.
        Transaction transaction(db.Con());
        for (int i = 0; i < 200; ++i)
            db.Con().Execute(row.arg(QString(1000, u'x')));
        db.Con().Execute(u"INSERT INTO tblMain (City) VALUES ('Ржев')"_s);
        transaction.Commit();
    }
    ~Compaction() override { db.CloseConnection(); }

    int Count(const QString& table) { return Value(u"SELECT COUNT(*) FROM "_s + table).toInt(); }

    DataFolderForTests dataFolder{folder.path()};
    Values::ClockForTests clock{QDateTime({2024, 3, 5}, {15, 0}, Qt::UTC)};
    Grids grids;
    MessageLog messages;
};

}  // namespace

TEST_F(Compaction, ShrinksTheFileWhenTheUserWantsIt) {
    db.Con().Execute(u"DELETE FROM tblVisits"_s);
    db.SetCompactNeeded(true);
    // Measured after the deletion, so any shrinking comes from the compaction. Deleting rows frees
    // pages inside the file without giving them back.
    const qint64 before = QFileInfo(path).size();
    // The user says no here, so the file and the wish for compaction both stay.
    EXPECT_FALSE(CompactDb({.confirm = true, .tellSuccess = true}));
    EXPECT_EQ(QFileInfo(path).size(), before);
    EXPECT_TRUE(db.CompactNeeded());

    messages.answer = true;
    EXPECT_TRUE(CompactDb({.confirm = true, .tellSuccess = true}));
    // The deleted notes alone held 200 times 1000 characters, far more than what remains.
    EXPECT_LT(QFileInfo(path).size(), before / 2);
    EXPECT_EQ(messages.questions.size(), 2);
    EXPECT_EQ(messages.boxes,
              QStringList{u"Сжатие и восстановление базы данных прошло успешно.\nРазмер базы "
                          u"данных до сжатия: %1 Кб, после: %2 Кб."_s.arg(
                              QString::number(before / 1024),
                              QString::number(QFileInfo(path).size() / 1024))});
    EXPECT_FALSE(db.CompactNeeded());
    EXPECT_EQ(Stored(u"LastCompact"_s), u"2024-03-05");
    EXPECT_EQ(Count(u"tblMain"_s), 1);
}

TEST_F(Compaction, WaitsUntilNobodyElseIsThere) {
    Connection other;
    other.Open(path);
    // With the answer set to yes, a refusal can only be due to the other connection.
    messages.answer = true;
    EXPECT_FALSE(CompactDb());
    // Without confirm the reason goes to the status line alone, which then returns to "Готово".
    // With confirm it comes in a box.
    EXPECT_TRUE(messages.statuses.join(u' ').contains(u"используется другим приложением"));
    EXPECT_EQ(messages.statuses.last(), u"Готово");
    EXPECT_EQ(messages.boxes, QStringList());
    EXPECT_FALSE(CompactDb({.confirm = true}));
    ASSERT_EQ(messages.boxes.size(), 1);
    EXPECT_TRUE(
        messages.boxes[0].endsWith(u"\nС базой ещё работают: кто-то на этом "
                                   u"компьютере."))
        << messages.boxes[0].toStdString();
    EXPECT_EQ(db.DbName(), path);

    // A user whose program crashed is no longer there, whatever the list says.
    other.Close();
    EXPECT_TRUE(CompactDb());
}

TEST_F(Compaction, AtTheEndOfTheProgramGoesByTheSettings) {
    grids.shuttingDown = true;
    db.StoreSetting(u"SometimesCompact"_s, u"0"_s);
    EXPECT_FALSE(CompactDb({.reconnect = false}));
    EXPECT_TRUE(db.IsOpen());
    // Without a stored value the default applies again, and that one allows the compaction.
    db.StoreSetting(u"SometimesCompact"_s, {});
    db.SetUser({.id = 1, .name = u"Гость"_s, .role = u"Гость"_s});
    db.SetCompactNeeded(true);
    // False does not mean failure here: the file was compacted and then left closed, as the checks
    // below show.
    EXPECT_FALSE(CompactDb({.reconnect = false}));
    EXPECT_FALSE(db.IsOpen());
    EXPECT_FALSE(db.CompactNeeded());
    db.Con().Open(path);
    EXPECT_EQ(Stored(u"LastCompact"_s), u"2024-03-05");
}

TEST_F(Compaction, ThatFailsLeavesTheDatabaseOpenAndWhole) {
    db.SetCompactNeeded(true);
    {
        // The notes alone need about 200 000 bytes, so a compacted copy can not be finished.
        const FullDisk full(100'000);
        EXPECT_FALSE(CompactDb());
    }
    EXPECT_EQ(messages.errors.size(), 1);
    EXPECT_EQ(db.DbName(), path);
    // The wish for compaction outlives the failure.
    EXPECT_TRUE(db.CompactNeeded());
    EXPECT_EQ(Count(u"tblVisits"_s), 200);
}

TEST_F(Compaction, StartsTheCountersOfClearedTablesAgain) {
    db.StoreSetting(u"tblVisits.Filters"_s, u"a"_s);
    db.StoreSetting(u"7.qdfVisits.Filters"_s, u"a"_s);
    db.StoreSetting(u"7.tblMain.Filters"_s, u"a"_s);
    messages.answer = true;
    ClearDb({u"tblVisits"_s});
    EXPECT_EQ(Count(u"tblVisits"_s), 0);
    EXPECT_EQ(Count(u"tblMain"_s), 1);
    // Clearing tblVisits also removes its filters and those of the user's qdfVisits. The filter of
    // tblMain is the one left.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings WHERE SettingName LIKE '%Filters'"_s), 1);
    EXPECT_EQ(messages.boxes.size(), 1);
    db.Con().Execute(u"INSERT INTO tblVisits (MainID) VALUES (1)"_s);
    // Without a reset of the counter the new visit would get 201.
    EXPECT_EQ(db.Con().Identity(), 1);

    messages.boxes.clear();
    // The trigger makes the second of the two tables fail after tblVisits has been emptied, so its
    // row must come back.
    db.Con().File().Run(
        "CREATE TRIGGER keep BEFORE DELETE ON tblMain BEGIN SELECT RAISE(ABORT, 'no'); END");
    ClearDb({u"tblVisits"_s, u"tblMain"_s});
    EXPECT_EQ(Count(u"tblVisits"_s), 1) << "all or none";
    EXPECT_EQ(messages.boxes, QStringList());
    EXPECT_EQ(messages.errors.size(), 1);
    EXPECT_TRUE(grids.open);
}

TEST_F(Compaction, ClearsOnlyWhenTheUserHasReadHowManyRecordsGo) {
    // Patient 77 does not exist, so this visit is not among the 200 that refer to a deleted
    // patient, though it counts when the visits are cleared.
    db.Con().Execute(u"INSERT INTO tblVisits (MainID) VALUES (77)"_s);
    EXPECT_FALSE(ClearDb({u"tblMain"_s}));
    EXPECT_EQ(Count(u"tblMain"_s), 1);
    EXPECT_EQ(
        messages.questions,
        QStringList(u"Очистить указанные таблицы (1)? Записей в них: 1. Все они будут удалены."
                    u"\n\nОстанутся записи, которые ссылаются на удаляемые: \"tblVisits\" "
                    u"(200)."_s));
    messages.questions.clear();
    messages.answer = true;
    EXPECT_TRUE(ClearDb({u"tblMain"_s, u"tblVisits"_s}));
    // 1 patient and 201 visits make 202. The warning about remaining records is gone, because the
    // table that refers to the patients is cleared along with them.
    EXPECT_EQ(messages.questions,
              QStringList(
                  u"Очистить указанные таблицы (2)? Записей в них: 202. Все они будут удалены."_s));
}
