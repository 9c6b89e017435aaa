/*
 * Checks how a link kept in a field is opened, chosen from a dialog and renamed along with its
 * file. The fixture turns Notes of tblVisits into a link field and puts a real file on the disk.
 * Tests press F3 or the cell's button while ChooseFile answers the dialog, then call
 * CommitPending, since the database has the new value only after that.
 */
#include "grid/boxes/fieldlink.h"

#include "db/records/saverecord.h"
#include "grid/boxes/choosefile.h"
#include "grid/editing/records.h"
#include "ui/desktop.h"
#include "ui/grid/gridcontrol.h"

using namespace Qt::StringLiterals;

namespace {

struct LinkedFiles : Records {
    LinkedFiles() {
        Set(u"tblVisits.LinkButtons"_s, u"Notes=1"_s);
        // The temporary QFile closes at the end of the statement and leaves an empty file behind,
        // which opening and renaming need.
        EXPECT_TRUE(QFile(scan).open(QIODevice::WriteOnly));
    }
    void PressF3() {
        grid.activateWindow();
        QCoreApplication::processEvents();
        Type(grid.MainGrid(), Qt::Key_F3);
    }

    Desktop desktop;
    const QString scan = folder.filePath(u"скан.pdf"_s);
};

}  // namespace

TEST_F(LinkedFiles, EachKindOfLinkGoesToItsProgram) {
    const std::tuple<LinkKind, QString, QString> cases[] = {
        {LinkKind::Web, u"example.org/a"_s, u"http://example.org/a"_s},
        {LinkKind::Web, u"https://example.org"_s, u"https://example.org"_s},
        {LinkKind::Email, u" a@example.org"_s, u"mailto:a@example.org"_s},
        {LinkKind::Phone, u"+7 (900) 111-22-33, 8 555"_s, u"tel:+79001112233"_s},
        {LinkKind::Other, scan, scan}};
    for (const auto& [kind, value, url] : cases) {
        EXPECT_TRUE(OpenFieldLink({.field = u"Notes"_s, .value = value, .kind = kind}));
        EXPECT_EQ(desktop.Opened(), url);
    }
}

TEST_F(LinkedFiles, F3ChoosesAFileThenOpensIt) {
    Open(u"tblVisits"_s);
    // The same key does two things: on the empty field it asks for a file, and once a path is
    // stored it opens that file.
    EXPECT_TRUE(ChooseFile([&] { PressF3(); }, scan));
    ASSERT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT Notes FROM tblVisits WHERE ID = 1"_s), scan);
    PressF3();
    EXPECT_EQ(desktop.Opened(), scan);

    QFile::remove(scan);
    PressF3();
    EXPECT_EQ(told.boxes.size(), 1);
}

TEST_F(LinkedFiles, AChosenFileGoesIntoItsOwnRowAsThatIsNow) {
    Open(u"tblVisits"_s);
    GridControl& rows = grid.MainGrid();
    Connection colleague;
    colleague.Open(path);
    // The change comes through a second connection and the grid is refreshed while the dialog is
    // still open, so the row's position may differ by the time a file is chosen.
    const auto chooseWhile = [&](int row, const QString& change) {
        user.Click(CellOf(rows, row, u"Notes"_s));
        EXPECT_TRUE(ChooseFile([&] { user.Click(ButtonOf(rows, row, u"Notes"_s)); }, scan,
                               [&] {
                                   colleague.Execute(change);
                                   grid.Refresh({.keepPoz = true});
                               }));
        EXPECT_TRUE(grid.CommitPending());
    };
    // COUNT skips Null, so 0 means that the path did not slip into a neighbouring record.
    chooseWhile(0, u"DELETE FROM tblVisits WHERE ID = 1"_s);
    EXPECT_EQ(Value(u"SELECT COUNT(Notes) FROM tblVisits"_s), 0) << "its row is gone";

    // The rows are now records 2 and 3, so index 1 is record 3. Deleting record 2 moves it to
    // index 0, yet the path must reach it, and the colleague's price of 50 must survive the write.
    colleague.Execute(u"UPDATE tblVisits SET Price = 50 WHERE ID = 3"_s);
    chooseWhile(1, u"DELETE FROM tblVisits WHERE ID = 2"_s);
    EXPECT_EQ(Value(u"SELECT Price & Notes FROM tblVisits WHERE ID = 3"_s), u"50"_s + scan);
    EXPECT_EQ(told.boxes + told.errors, QStringList());
}

TEST_F(LinkedFiles, NoFileIsChosenForAReadOnlyField) {
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions({.fields = {{u"tblVisits"_s, u"Notes"_s, Permission::ReadOnly}}});
    Open(u"tblVisits"_s);
    EXPECT_FALSE(ChooseFile([&] { PressF3(); }, scan));
    EXPECT_TRUE(told.statuses.contains(DbError::ChangeDenied().Text()));
}

TEST_F(LinkedFiles, AFileIsRenamedOnlyWhenItsRecordIsWritten) {
    const QString renamed = folder.filePath(u"снимок.pdf"_s);
    SaveRecord(u"tblVisits"_s, 1, {{u"Notes"_s, scan}});
    Open(u"tblVisits"_s);
    GridControl& rows = grid.MainGrid();
    rows.SetCol(rows.FindColumn(u"Notes"_s)->ColIndex());
    ASSERT_TRUE(rows.SetEditActive(true));
    rows.SetEditText(renamed);
    ASSERT_TRUE(rows.SetEditActive(false));
    // Closing the cell is not enough to rename the file; only writing the row does it.
    EXPECT_TRUE(QFile::exists(scan));
    ASSERT_TRUE(grid.CommitPending());
    EXPECT_TRUE(QFile::exists(renamed));

    // The word does not fit Price, so the whole write fails and the file has to keep the name that
    // the record still holds.
    EXPECT_THROW(SaveRecord(u"tblVisits"_s, 1, {{u"Notes"_s, scan}, {u"Price"_s, u"дорого"_s}}),
                 DbError);
    EXPECT_TRUE(QFile::exists(renamed));
    SaveRecord(u"tblVisits"_s, 1, {{u"Notes"_s, scan}});
    EXPECT_TRUE(QFile::exists(scan));
}
