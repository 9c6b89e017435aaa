#include "grid/mygrid.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "ui/grid/gridcontrol.h"

#include <QCoreApplication>
#include <QFile>
#include <QLabel>
#include <QTableView>

using namespace Qt::StringLiterals;

namespace {

/// The practice with three patients, shown.
struct ShownTable : Practice {
    ShownTable() {
        db.SetNoUser();
        for (const QString& values :
             {u"'Вера', 'Ржев'"_s, u"'Анна', 'Старица'"_s, u"'Борис', 'Ржев'"_s})
            db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES (%1)"_s.arg(values));
        grid.resize(600, 300);
        grid.show();
    }

    void Set(const QString& name, const QString& value) {
        ASSERT_TRUE(db.UpdateDbSetting(name, value));
    }
    QString Columns() const {
        QStringList captions;
        for (const GridColumn* column : grid.MainGrid().ColumnsInOrder())
            if (column->Visible())
                captions += column->Caption();
        return captions.join(u", "_s);
    }
    /// A column as it is drawn, from top to bottom.
    QString Shown(const QString& field) const {
        const QAbstractItemModel& model = *grid.findChild<QTableView*>()->model();
        QStringList texts;
        for (int line = 0; line < model.rowCount(); ++line)
            texts +=
                model.index(line, grid.MainGrid().FindColumn(field)->ColIndex()).data().toString();
        return texts.join(u", "_s);
    }
    QString Current(const QString& field) const {
        return grid.Views().first()->FindField(field)->value.toString();
    }
    QString Text(const QString& label) const { return grid.findChild<QLabel*>(label)->text(); }

    MyGrid grid;
};

}  // namespace

TEST_F(ShownTable, LooksAsItsSettingsTell) {
    Set(u"tblMain.Caption"_s, u"Пациенты"_s);
    Set(u"tblMain.City.Caption"_s, u"Город"_s);
    Set(u"qdfMain.Name.Caption"_s, u"Имя"_s);
    Set(u"qdfMain.Name.Required"_s, u"1"_s);
    Set(u"1.qdfMain.GridSort"_s, u"Gone, Name"_s);
    Set(u"1.qdfMain.GridColWidth"_s, u"Name=3000 City=900"_s);
    Set(u"1.qdfMain.GridColOrder"_s, u"City=1 Name=2 Paid=3"_s);
    Set(u"1.qdfMain.GridColVisible"_s, u"ID=0 Born=0 Name=1 NameCalc=0"_s);
    grid.OpenGrid();

    EXPECT_EQ(grid.TableCaption(), u"Пациенты");
    EXPECT_EQ(Columns(), u"Город, Имя, Paid");
    EXPECT_EQ(Shown(u"Name"_s), u"Анна, Борис, Вера");
    EXPECT_EQ(Text(u"txtTotalCount"_s), u"1/3");
    const GridColumn& name = *grid.MainGrid().FindColumn(u"Name"_s);
    EXPECT_EQ(name.Width(), 3000);
    EXPECT_TRUE(name.Required());
    EXPECT_EQ(name.SortImageName(), u"imgSign");
    EXPECT_EQ(grid.MainGrid().Columns(grid.MainGrid().Col()).Caption(), u"Город");
    EXPECT_FALSE(grid.MainGrid().SetEditActive(true));
}

TEST_F(ShownTable, ShowsNobodyWhatHeMayNotSee) {
    Set(u"tblMain.City.Caption"_s, u"Город"_s);
    Set(u"tblMain.Name.Confidential"_s, u"1"_s);
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions({.fields = {{u"tblMain"_s, u"City"_s, u"NO"_s}},
                       .records = {{u"qdfMain"_s, u"Name"_s, u"="_s, u"Анна"_s, u"NO"_s}}});
    grid.OpenGrid();
    for (const QString& name : {u"City"_s, u"Город"_s})
        grid.Views().first()->ShowField(name);
    EXPECT_EQ(Columns(), u"ID, Born, Name, Paid, NameCalc");
    EXPECT_EQ(Shown(u"ID"_s), u"1, 3");
    EXPECT_EQ(Text(u"txtTotalCount"_s), u"1/2 (отфильтровано)  всего 3");
    EXPECT_EQ(Shown(u"Name"_s), u"*****, *****");

    grid.Refresh();
    EXPECT_EQ(Shown(u"ID"_s), u"1, 3");
    db.SetPermissions({});
}

TEST_F(ShownTable, KeepsTheUsersPlace) {
    Set(u"1.qdfMain.GridSort"_s, u"Name"_s);
    grid.OpenGrid();
    grid.MainRecordset()->MoveLast();
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Алла')"_s);
    EXPECT_TRUE(grid.Refresh({.keepPoz = true}));
    EXPECT_EQ(Current(u"Name"_s), u"Вера");
    EXPECT_EQ(grid.AbsolutePozition(), 4);
    EXPECT_EQ(grid.TotalCount(), 4);

    grid.Refresh({.goToId = 3});
    EXPECT_EQ(Current(u"Name"_s), u"Борис");
    grid.Refresh();
    EXPECT_EQ(Current(u"Name"_s), u"Алла");
}

TEST_F(ShownTable, KeepsTheLineOnScreen) {
    for (int i = 0; i < 6; ++i)
        db.Con().Execute(u"INSERT INTO tblMain (Name) SELECT Name FROM tblMain"_s);
    grid.OpenGrid();
    GridControl& rows = grid.MainGrid();
    grid.MainRecordset()->SetAbsolutePosition(100);
    rows.Scroll(0, 3);
    const int line = rows.Row();
    ASSERT_GT(line, 3);
    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 2"_s);
    grid.Refresh({.keepPoz = true});
    EXPECT_EQ(grid.AbsolutePozition(), 99);
    EXPECT_EQ(rows.Row(), line);
}

TEST_F(ShownTable, TellsWhatAViewIsMissing) {
    grid.OpenGrid();
    db.Con().Execute(u"ALTER TABLE tblMain DROP COLUMN Name"_s);
    EXPECT_FALSE(grid.Refresh());
    EXPECT_FALSE(grid.IsClosed());
    EXPECT_TRUE(Text(u"lblError"_s).contains(u"Name"));

    grid.OpenGrid();
    EXPECT_TRUE(grid.IsClosed());
    EXPECT_FALSE(grid.Enable());
    EXPECT_TRUE(Text(u"lblError"_s).contains(u"Name"));

    grid.SetDbTable(u"tblMain"_s);
    grid.OpenGrid();
    EXPECT_TRUE(grid.Enable());
    EXPECT_TRUE(grid.findChild<QLabel*>(u"lblError"_s)->isHidden());
}

// Empty rows would look as if the patients' data had been deleted.
TEST_F(ShownTable, TellsThatRowsAreDamaged) {
    // Of a small table all rows are read at once.
    for (int i = 0; i < 10; ++i)
        db.Con().Execute(u"INSERT INTO tblMain (City) SELECT City FROM tblMain"_s);
    grid.OpenGrid();
    Statement search(db.Con().File(),
                     "SELECT (rootpage - 1) * page_size FROM sqlite_schema, pragma_page_size "
                     "WHERE name = 'tblMain'");
    ASSERT_TRUE(search.Step());
    const qint64 table = search.Text(0).toLongLong();
    search.Reset();
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    // The count of changes, so that SQLite reads the file again.
    for (const qint64 place : {qint64(24), table}) {
        file.seek(place);
        file.write("xxxx");
    }
    file.close();
    EXPECT_TRUE(Shown(u"City"_s).endsWith(u", , "));
    QCoreApplication::processEvents();
    EXPECT_TRUE(Text(u"lblError"_s).contains(u"повреждён"));
}

TEST_F(ShownTable, KeepsItsHeadingsWhenItCloses) {
    grid.OpenGrid();
    const QString columns = Columns();
    grid.CloseGrid();
    EXPECT_TRUE(grid.IsClosed());
    EXPECT_EQ(Columns(), columns);
    EXPECT_EQ(grid.RecordCount(), 0);
    EXPECT_FALSE(grid.Views().first()->Rows());
    grid.OpenGrid();
    EXPECT_EQ(Columns(), columns);
}

TEST_F(ShownTable, NeverDropsARowWithoutAWord) {
    MessageLog told;
    db.Con().Execute(u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s);
    grid.OpenGrid();
    GridControl& rows = grid.MainGrid();
    rows.SetAllowUpdate(true);
    const auto type = [&](const QString& name) {
        rows.SetCol(rows.FindColumn(u"Name"_s)->ColIndex());
        rows.SetEditActive(true);
        rows.SetEditText(name);
        rows.SetEditActive(false);
        EXPECT_TRUE(grid.HasPendingEdit());
    };
    type(u"Ольга"_s);
    EXPECT_TRUE(grid.Refresh());
    EXPECT_EQ(Value(u"SELECT Name FROM tblMain WHERE ID = 1"_s), u"Ольга"_s);

    type(u"Анна"_s);
    EXPECT_FALSE(grid.Refresh());
    EXPECT_EQ(Current(u"Name"_s), u"Анна") << "the user can still mend it";
    EXPECT_EQ(told.boxes.size(), 1);

    // The database closes whatever the row holds.
    grid.CloseGrid();
    EXPECT_TRUE(grid.IsClosed());
    EXPECT_EQ(told.boxes.size(), 3) << "the reason, and that the row is lost";
    grid.OpenGrid();
    EXPECT_TRUE(grid.Enable());
    EXPECT_EQ(Current(u"Name"_s), u"Ольга");
}
