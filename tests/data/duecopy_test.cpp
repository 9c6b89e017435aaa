/*
 * Checks from which day a database is due for a backup: the day of the first change that no backup
 * contains. The fixture holds an open database and a clock set to a Monday evening; the tests make
 * changes, move the clock and compare Since, which is empty while nothing is due.
 */
#include "data/duecopy.h"

#include "data/databaseidentity.h"
#include "data/dbfile.h"
#include "data/recordset.h"
#include "util/values/clock.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// The connection is declared last, so it closes before the folder is removed.
struct CopyOf : testing::Test {
    CopyOf() {
        DbFile::Create(path);
        con.Open(path);
        con.Execute(u"CREATE TABLE tblMain (ID AutoIncrement PRIMARY KEY, City TEXT(50))"_s);
        con.Execute(u"INSERT INTO tblMain (City) VALUES ('Ржев')"_s);
        // Creating the table and its row are changes too; the tests start from a database that is
        // not due.
        DueCopy::Clear(con.File());
    }
    std::optional<QDate> Since() { return DueCopy::Since(con.File()); }

    QTemporaryDir folder;
    const QString path = folder.filePath(u"База.mdb"_s);
    const QString copy = folder.filePath(u"Копия.mdb"_s);
    const QDate monday{2026, 12, 28};
    Values::ClockForTests clock{QDateTime(monday, {18, 0}, Qt::UTC)};
    Connection con;
};

}  // namespace

TEST_F(CopyOf, ADatabaseIsDueFromTheFirstChangeAfterTheLastOne) {
    const struct {
        const char* what;
        std::function<void()> work;
        bool makesDue;
    } works[] = {
        {"a query", [&] { con.QueryValue(u"SELECT COUNT(*) FROM tblMain"_s); }, false},
        {"a note of the program",
         [&] {
             const ProgramNotes notes(con);
             con.Execute(u"UPDATE tblMain SET City = 'Тверь'"_s);
         },
         false},
        {"what was taken back",
         [&] {
             // Never committed, so leaving the scope rolls the update back.
             const Transaction undone(con);
             con.Execute(u"UPDATE tblMain SET City = 'Тверь'"_s);
         },
         false},
        {"an update", [&] { con.Execute(u"UPDATE tblMain SET City = 'Клин'"_s); }, true},
        {"a new field", [&] { con.Execute(u"ALTER TABLE tblMain ADD COLUMN Age INTEGER"_s); },
         true},
        {"a row of a grid",
         [&] {
             Recordset rows;
             rows.Open(u"SELECT * FROM tblMain"_s, con, Recordset::Keyset, Recordset::Optimistic);
             rows.Fields(u"City"_s).SetValue(u"Орёл"_s);
             rows.Update();
         },
         true},
    };
    for (const auto& each : works) {
        SCOPED_TRACE(each.what);
        each.work();
        EXPECT_EQ(Since(), each.makesDue ? std::optional(monday) : std::nullopt);
        // The backup is made on the next day, then the clock returns to Monday for the next case.
        // The last argument varies with makesDue, so backups made by hand and others both clear
        // the date.
        clock.Set(QDateTime(monday.addDays(1), {9, 0}, Qt::UTC));
        DbFile::BackUp(con, copy, each.makesDue);
        EXPECT_FALSE(Since());
        clock.Set(QDateTime(monday, {18, 0}, Qt::UTC));
    }
}

TEST_F(CopyOf, ADatabaseStaysDueForWhatWasSavedMeanwhile) {
    con.Execute(u"DELETE FROM tblMain"_s);
    clock.Set(QDateTime(monday.addDays(1), {18, 0}, Qt::UTC));
    // A second change on Tuesday must not move the date from Monday.
    con.Execute(u"INSERT INTO tblMain (City) VALUES ('Орёл')"_s);
    EXPECT_EQ(Since(), monday) << "the first change counts";

    // Read before the colleague writes, so it stands for a copy that lacks the colleague's row.
    // Remembering a backup of that version must leave the database due.
    const qint64 version = con.DataVersion();
    Connection colleague;
    colleague.Open(path);
    colleague.Execute(u"INSERT INTO tblMain (City) VALUES ('Клин')"_s);
    RememberBackup(con, version, 0);
    EXPECT_EQ(Since(), monday);
    colleague.Close();

    con.Close();
    DbFile::Compact(path);
    con.Open(path);
    // The date is stored in the database and has to survive the compaction.
    EXPECT_EQ(Since(), monday) << "a compaction is no copy";
    DbFile::BackUp(con, copy, false);
    con.Close();
    con.Open(copy);
    EXPECT_FALSE(Since()) << "a restored copy has lost nothing";
}
