#include "grid/panes/rightpanel.h"

#include "db/practice.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"

#include <QCheckBox>
#include <QCoreApplication>
#include <QTextEdit>

#include <ctime>

using namespace Qt::StringLiterals;

namespace {

struct ShownRecord : Practice {
    ShownRecord() {
        db.SetNoUser();
        db.Con().Execute(
            u"INSERT INTO tblMain (Born, Name, City, Paid) "
            u"VALUES (#1964-03-11#, 'Вера', 'Ржев', True)"_s);
        db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Анна', 'Старица')"_s);
    }
    void Open(const QString& fields) {
        db.StoreSetting(u"%1.qdfMain.RightPanelVisible"_s.arg(db.UserID()), u"1"_s);
        db.StoreSetting(u"%1.qdfMain.RightPanelFields"_s.arg(db.UserID()), fields);
        grid.OpenGrid();
    }
    QString Shown(const QString& field) const {
        const auto* box = grid.findChild<QWidget*>(u"mbx"_s + field);
        if (!box)
            return u"none"_s;
        if (const auto* tick = box->findChild<QCheckBox*>())
            return tick->isChecked() ? u"yes"_s : u"no"_s;
        return box->findChild<QTextEdit*>()->toPlainText();
    }

    MyGrid grid;
};

}  // namespace

TEST_F(ShownRecord, FollowsTheRowUntilItsGridCloses) {
    db.StoreSetting(u"qdfMain.Born.Format"_s, u"yyyy"_s);
    Open(u"Name;;Paid;Born;Gone"_s);
    EXPECT_EQ(Shown(u"Name"_s), u"Вера");
    EXPECT_EQ(Shown(u"Paid"_s), u"yes");
    EXPECT_EQ(Shown(u"Born"_s), u"1964");
    EXPECT_EQ(Shown(u"Gone"_s), u"none");

    grid.MainRecordset()->MoveNext();
    EXPECT_EQ(Shown(u"Name"_s), u"Анна");
    EXPECT_EQ(Shown(u"Paid"_s), u"no");
    EXPECT_EQ(Shown(u"Born"_s), u"");

    grid.CloseGrid();
    EXPECT_EQ(Shown(u"Name"_s), u"none");
}

TEST_F(ShownRecord, HidesWhatItsUserMayNotSee) {
    db.StoreSetting(u"qdfMain.Name.Confidential"_s, u"1"_s);
    db.StoreSetting(u"qdfMain.Paid.Confidential"_s, u"1"_s);
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions({.fields = {{u"tblMain"_s, u"City"_s, Permission::Hidden}}});
    Open(u"Name;Paid;City"_s);
    EXPECT_EQ(Shown(u"Name"_s), u"*****");
    EXPECT_EQ(Shown(u"Paid"_s), u"*****");
    EXPECT_EQ(Shown(u"City"_s), u"none");
    db.SetPermissions({});
}

TEST_F(ShownRecord, ShowsAHugeWordWithoutHanging) {
    const QString word(200'000, u'ж');
    db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Remarks LONGTEXT"_s);
    db.Con().Execute(u"UPDATE tblMain SET Remarks = '%1' WHERE ID = 1"_s.arg(word));
    db.Con().Execute(u"DROP VIEW qdfMain"_s);
    db.Con().Execute(u"CREATE VIEW qdfMain AS SELECT * FROM tblMain"_s);
    grid.resize(600, 400);
    grid.show();
    const std::clock_t start = std::clock();
    Open(u"Remarks"_s);
    QCoreApplication::processEvents();
    EXPECT_TRUE(Shown(u"Remarks"_s) == word);
    EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
}
