/*
 * Checks that a chosen picture is stored in the right record and shown, from a box as well as from
 * the grid's own pane. Portrait adds the column ScanPic and saves a small real image; Assign
 * presses the button and answers the dialog. RecordWithPicture asks the database, while IsShown
 * asks the screen, and the two have to agree.
 */
#include "grid/boxes/fieldpicture.h"

#include "grid/boxes/boxedrecord.h"
#include "grid/boxes/choosefile.h"

#include <QAbstractButton>

using namespace Qt::StringLiterals;

namespace {

struct Portrait : BoxedRecord {
    Portrait() {
        db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN ScanPic LONGBINARY"_s);
        QImage(3, 4, QImage::Format_RGB32).save(photo);
        told.answer = true;
    }
    void OpenBox() { Open(u"tblVisits"_s, {u"ScanPic"_s}); }
    static void Press(const QWidget& host, const QString& button) {
        host.findChild<QAbstractButton*>(button)->click();
    }
    static bool Assign(const QWidget& host, const QString& path) {
        return ChooseFile([&] { Press(host, u"cmdPictureSet"_s); }, path);
    }
    static bool IsShown(const QWidget& host) { return host.findChild<PictureBox*>()->HasPicture(); }
    QVariant RecordWithPicture() {
        // With one picture stored the sum is that record's ID; with none, SUM gives Null and not
        // 0.
        return Value(u"SELECT SUM(ID) FROM tblVisits WHERE ScanPic IS NOT NULL"_s);
    }

    const QString photo = folder.filePath(u"снимок.png"_s);
};

}  // namespace

TEST_F(Portrait, ABoxStoresAndClearsThePictureOfItsOwnRecord) {
    // The box was loaded from the first record, but the picture has to go where key points.
    key = 2;
    OpenBox();
    Assign(window, photo);
    EXPECT_EQ(RecordWithPicture(), 2);
    EXPECT_TRUE(IsShown(window));
    Press(window, u"cmdPictureClear"_s);
    EXPECT_FALSE(Values::HasValue(RecordWithPicture()));
    EXPECT_FALSE(IsShown(window));
    // Clearing is reported to the form as well as storing, hence two.
    EXPECT_EQ(storedPictures, 2);
}

TEST_F(Portrait, WhatCannotBeStoredIsReportedAndNotShown) {
    OpenBox();
    // An empty file, 100 bytes that are no image, and 200 MiB: each gets one message.
    for (const qint64 size : {0, 100, 200 << 20}) {
        QFile file(folder.filePath(u"файл.jpg"_s));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.resize(size));
        Assign(window, file.fileName());
    }
    EXPECT_EQ(told.boxes.size(), 3);

    // The picture is good this time but its record 1 is gone, so the failure comes from the
    // database and counts as an error.
    db.Con().Execute(u"DELETE FROM tblVisits WHERE ID = 1"_s);
    Assign(window, photo);
    EXPECT_EQ(told.errors.size(), 1);

    // Without a key the record is new and has to be saved first; Apply refuses, so the dialog does
    // not even open.
    key = Values::Null();
    EXPECT_FALSE(Assign(window, photo)) << "the new record was not saved";
    EXPECT_FALSE(IsShown(window));
    EXPECT_FALSE(Values::HasValue(RecordWithPicture()));
    EXPECT_EQ(storedPictures, 0);
}

TEST_F(Portrait, ThePaneWritesTheCurrentRowButNotForAGuest) {
    grid.SetDbTable(u"tblVisits"_s);
    grid.show();
    grid.OpenGrid();
    grid.MainRecordset()->MoveLast();
    Assign(grid, photo);
    EXPECT_EQ(RecordWithPicture(), 3);
    EXPECT_TRUE(IsShown(grid));

    db.SetUser({.id = 1, .name = u"Гость"_s, .role = u"Гость"_s});
    grid.MainRecordset()->MoveFirst();
    // A guest gets no dialog for the first row, and clearing the last one leaves its picture in
    // place.
    EXPECT_FALSE(Assign(grid, photo));
    grid.MainRecordset()->MoveLast();
    Press(grid, u"cmdPictureClear"_s);
    EXPECT_EQ(RecordWithPicture(), 3);
    EXPECT_TRUE(IsShown(grid));
}
