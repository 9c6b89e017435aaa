#include "data/recordset.h"
#include "db/practice.h"
#include "grid/table/mygrid.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFile>
#include <QImage>
#include <QPushButton>

#include <sqlite3.h>

using namespace Qt::StringLiterals;

namespace {

struct Photographed : Practice {
    Photographed() {
        db.SetNoUser();
        db.Con().Execute(
            u"CREATE TABLE tblStaff (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY "
            u"KEY, Name TEXT(50) WITH COMP, PhotoPic LONGBINARY, ScanPic LONGBINARY, "
            u"Scan LONGBINARY)"_s);
        for (const QString& name : {u"Вера"_s, u"Анна"_s})
            db.Con().Execute(u"INSERT INTO tblStaff (Name) VALUES ('%1')"_s.arg(name));
        QByteArray picture;
        QBuffer file(&picture);
        QImage(3, 4, QImage::Format_RGB32).save(&file, "png");
        Recordset rows;
        rows.Open(u"SELECT * FROM tblStaff"_s, db.Con());
        rows.Fields(u"PhotoPic"_s).SetValue(picture);
        rows.Update();
        grid.SetDbTable(u"tblStaff"_s);
    }

    MyGrid grid;
};

}  // namespace

TEST_F(Photographed, LeavesNoPictureOnTheDisk) {
    grid.OpenGrid();
    const QString first = grid.PictureCurrentFile(u"PhotoPic"_s);
    EXPECT_EQ(QImage(first).size(), QSize(3, 4));
    EXPECT_EQ(grid.PictureCurrentFile(u"ScanPic"_s), u"");

    grid.MainRecordset()->MoveNext();
    EXPECT_EQ(grid.PictureCurrentFile(u"PhotoPic"_s), u"");
    EXPECT_FALSE(QFile::exists(first));

    grid.MainRecordset()->MoveFirst();
    const QString second = grid.PictureCurrentFile(u"PhotoPic"_s);
    EXPECT_TRUE(QFile::exists(second));
    grid.CloseGrid();
    EXPECT_FALSE(QFile::exists(second));
}

TEST_F(Photographed, ComesBackByItselfAfterALock) {
    grid.resize(900, 600);
    grid.show();
    grid.OpenGrid();
    const auto* view = grid.findChild<QPushButton*>(u"cmdPictureView"_s);
    ASSERT_TRUE(view->isEnabled());
    grid.MainRecordset()->MoveNext();

    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    Connection colleague;
    colleague.Open(path);
    colleague.File().Run("BEGIN EXCLUSIVE");
    grid.MainRecordset()->MoveFirst();
    EXPECT_FALSE(view->isEnabled());

    colleague.File().Run("ROLLBACK");
    const QDeadlineTimer deadline(10'000);
    while (!view->isEnabled() && !deadline.hasExpired())
        QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    EXPECT_TRUE(view->isEnabled());
}

TEST_F(Photographed, ShowsNoPictureThatItsUserMayNotSee) {
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions({.fields = {{u"tblStaff"_s, u"PhotoPic"_s, Permission::Hidden}}});
    grid.OpenGrid();
    EXPECT_EQ(grid.PictureCurrentFile(u"PhotoPic"_s), u"");
    db.SetPermissions({});
}
