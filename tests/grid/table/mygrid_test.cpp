#include "grid/table/mygrid.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "db/settings/trigger.h"
#include "grid/filters/filterbar.h"
#include "grid/table/tablegrid.h"
#include "grid/tree/treepane.h"
#include "ui/controls/treebox.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"

#include <QAbstractEventDispatcher>
#include <QAction>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFile>
#include <QKeyEvent>
#include <QLabel>
#include <QTableView>
#include <QToolBar>

#include <sqlite3.h>

#include <chrono>
#include <thread>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

/// The practice with three patients, shown.
struct ShownTable : Practice {
    ShownTable() {
        db.SetNoUser();
        for (const QString& values :
             {u"'Вера', 'Ржев'"_s, u"'Анна', 'Старица'"_s, u"'Борис', 'Ржев'"_s})
            db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES (%1)"_s.arg(values));
        grid.resize(600, 400);
        grid.show();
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
        const QAbstractItemModel& model = *grid.MainGrid().findChild<QTableView*>()->model();
        QStringList texts;
        for (int line = 0; line < grid.RecordCount(); ++line)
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
}

TEST_F(ShownTable, ShowsNobodyWhatHeMayNotSee) {
    Set(u"tblMain.City.Caption"_s, u"Город"_s);
    Set(u"tblMain.Name.Confidential"_s, u"1"_s);
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions(
        {.fields = {{u"tblMain"_s, u"City"_s, Permission::Hidden}},
         .records = {{u"qdfMain"_s, u"Name"_s, u"="_s, u"Анна"_s, Permission::Hidden}}});
    grid.OpenGrid();
    for (const QString& name : {u"City"_s, u"Город"_s})
        grid.Views().first()->ShowField(name);
    EXPECT_EQ(Columns(), u"ID, Born, Name, Paid, NameCalc");
    EXPECT_EQ(Shown(u"ID"_s), u"1, 3");
    EXPECT_EQ(Text(u"txtTotalCount"_s), u"1/2 (отфильтровано)  всего 3");
    EXPECT_EQ(Shown(u"Name"_s), u"*****, *****");
    GridControl& rows = grid.MainGrid();
    rows.SetCol(rows.FindColumn(u"Name"_s)->ColIndex());
    for (const bool onPaper : {false, true}) {
        QString text = u"Анна"_s;
        rows.Events().FormatText(*rows.FindColumn(u"Name"_s), text, rows.Bookmark(), onPaper);
        EXPECT_EQ(text, onPaper ? u"*****"_s : u"Анна"_s) << "the current cell";
    }

    grid.Refresh();
    EXPECT_EQ(Shown(u"ID"_s), u"1, 3");
    db.SetPermissions({});
}

// "Red means an allergy" is for those alone who may see the field.
TEST_F(ShownTable, ExplainsNoColourOfAHiddenField) {
    Set(u"qdfMain.ColorizeRools"_s, u"ForeColor|255|City|=|Ржев"_s);
    Set(u"qdfMain.GridTip"_s, u"Красным выделены ржевские."_s);
    Set(u"qdfMain.GridTipVisible"_s, u"1"_s);
    db.StoreOwnSetting(u"7.qdfMain.FilterBarVisible"_s, u"1"_s);
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    for (const QString& hidden : {u"Born"_s, u"City"_s}) {
        db.SetPermissions({.fields = {{u"tblMain"_s, hidden, Permission::Hidden}}});
        grid.OpenGrid();
        EXPECT_EQ(grid.findChild<QWidget*>(u"picGridTip"_s)->isHidden(), hidden == u"City");
    }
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

TEST_F(ShownTable, TellsWhenTheCurrentRecordIsGoneAfterAReloadThatNobodyAskedFor) {
    grid.OpenGrid();
    grid.MainRecordset()->MoveLast();
    const QLabel& problem = *grid.findChild<QLabel*>(u"lblError"_s);
    const auto isGone = [&](int deleted) {
        db.Con().Execute(u"DELETE FROM tblMain WHERE ID = %1"_s.arg(deleted));
        EXPECT_TRUE(grid.Refresh({.keepPoz = true, .keepSaved = true}));
        return !problem.isHidden() && problem.text().contains(u"больше нет");
    };
    EXPECT_FALSE(isGone(2));
    EXPECT_TRUE(isGone(3));
    EXPECT_TRUE(isGone(0)) << "the user may be away";
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Ия')"_s);
    grid.Refresh();
    grid.MoveNext();
    EXPECT_FALSE(isGone(0));

    // What is typed next must not replace a text of the first record.
    grid.MainGrid().SetAllowAddNew(true);
    ASSERT_TRUE(grid.MainGrid().GoToNewLine());
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Глеб')"_s);
    EXPECT_TRUE(grid.Refresh({.keepPoz = true, .keepSaved = true}));
    EXPECT_EQ(grid.RecordCount(), 3);
    EXPECT_EQ(grid.MainGrid().GetAddState(), GridControl::OnEmptyLine);
    EXPECT_TRUE(problem.isHidden());
}

TEST_F(ShownTable, AReloadShowsWhatBelongsToTheSameRecord) {
    Set(u"qdfMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s);
    grid.OpenGrid();
    db.Con().Execute(u"INSERT INTO tblVisits (MainID, Price) VALUES (1, 500)"_s);
    grid.Refresh({.keepPoz = true});
    EXPECT_EQ(grid.GetCurrentSubGrid()->DataSource()->RecordCount(), 1);
}

TEST_F(ShownTable, AtTheStartItIsCountedOnceTheWindowIsPainted) {
    Set(u"qdfMain.Totals"_s, u"ID|Среднее арифметическое"_s);
    Set(u"qdfMain.TreeLevels"_s, u"City|Ascending|FromTable"_s);
    Set(u"1.qdfMain.TreeVisible"_s, u"1"_s);
    host.starting = true;
    grid.hide();
    grid.OpenGrid();
    EXPECT_EQ(Text(u"txtTotalCount"_s), u"1/3");
    EXPECT_EQ(grid.TotalCount(), 0);
    grid.show();
    QCoreApplication::processEvents();
    QCoreApplication::processEvents();
    EXPECT_EQ(grid.TotalCount(), 3);
    EXPECT_EQ(grid.MainGrid().FindColumn(u"ID"_s)->FooterText(), u"2");
    EXPECT_EQ(grid.Tree().Tree().topLevelItem(0)->childCount(), 2);

    grid.hide();
    grid.OpenGrid();
    grid.show();
    grid.repaint();
    grid.CloseGrid();
    QCoreApplication::processEvents();
    EXPECT_TRUE(grid.IsClosed());
    EXPECT_EQ(grid.TotalCount(), 0);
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

TEST_F(ShownTable, ShowsTheTableOfAViewThatIsGone) {
    grid.OpenGrid();
    db.Con().Execute(u"DROP VIEW qdfMain"_s);
    EXPECT_TRUE(grid.Refresh());
    EXPECT_EQ(Columns(), u"ID, Born, Name, City, Paid");
    EXPECT_TRUE(grid.RecordsetUpdatable());
    db.Con().Execute(u"DROP TABLE tblMain"_s);
    EXPECT_FALSE(grid.Refresh());
    EXPECT_EQ(Text(u"lblError"_s), u"Таблица \"tblMain\" в базе данных не найдена!");
}

// Otherwise its user would see bare names of fields until he starts the program anew.
TEST_F(ShownTable, WaitsForItsSettings) {
    Set(u"tblMain.City.Caption"_s, u"Город"_s);
    sqlite3* other = nullptr;
    ASSERT_EQ(sqlite3_open(path.toUtf8(), &other), SQLITE_OK);
    ASSERT_EQ(sqlite3_exec(other, "BEGIN EXCLUSIVE", nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    grid.OpenGrid();
    EXPECT_TRUE(grid.IsClosed());
    EXPECT_TRUE(Text(u"lblError"_s).contains(u"используется"));
    EXPECT_EQ(sqlite3_close(other), SQLITE_OK);
    EXPECT_TRUE(grid.Refresh());
    EXPECT_TRUE(Columns().contains(u"Город"));
}

// The next visit would go to a patient who was found before.
TEST_F(ShownTable, NeverShowsFormerRowsUnderASearchThatALockHeldUp) {
    grid.OpenGrid();
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    Connection colleague;
    colleague.Open(path);
    colleague.File().Run("BEGIN EXCLUSIVE");
    EXPECT_FALSE(grid.Refresh());
    EXPECT_EQ(grid.RecordCount(), 3) << "the search is the same";
    grid.SetFiltersFullString(u"|-1|И||Name|=|Анна|"_s);
    EXPECT_FALSE(grid.Refresh());
    EXPECT_EQ(grid.RecordCount(), 0);
    EXPECT_TRUE(Text(u"lblError"_s).contains(u"используется"));

    colleague.File().Run("ROLLBACK");
    const QDeadlineTimer deadline(10'000);
    while (grid.RecordCount() == 0 && !deadline.hasExpired())
        QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    ASSERT_EQ(grid.RecordCount(), 1) << "it reads again by itself";
    EXPECT_EQ(Current(u"Name"_s), u"Анна");
}

// The rows would stand above the sum of others, and look like all that there are.
TEST_F(ShownTable, ShowsNoFormerTotalsWhileALockHoldsUpTheNewOnes) {
    Set(u"qdfMain.Totals"_s, u"ID|Общее количество"_s);
    grid.OpenGrid();
    const auto totals = [&] {
        return Text(u"txtTotalCount"_s) + u'|' + grid.MainGrid().FindColumn(u"ID"_s)->FooterText();
    };
    ASSERT_EQ(totals(), u"1/3|3");
    grid.MoveNext();
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);

    /// Somebody saves between the rows and their totals.
    struct : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::UpdateRequest && !std::exchange(isSaving, true)) {
                Q_EMIT QAbstractEventDispatcher::instance()->awake();
                colleague.File().Run("BEGIN EXCLUSIVE");
            }
            return false;
        }
        Connection colleague;
        bool isSaving = false;
    } saving;
    saving.colleague.Open(path);
    grid.installEventFilter(&saving);
    grid.SetFiltersFullString(u"|-1|И||City|=|Ржев|"_s);
    EXPECT_TRUE(grid.Refresh({.keepPoz = true}));
    EXPECT_EQ(grid.RecordCount(), 2);
    EXPECT_EQ(totals(), u"|");
    grid.MoveLast();
    EXPECT_EQ(totals(), u"|");

    saving.colleague.File().Run("ROLLBACK");
    saving.colleague.Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Глеб', 'Ржев')"_s);
    const QDeadlineTimer deadline(10'000);
    while (totals() == u"|" && !deadline.hasExpired())
        QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    EXPECT_EQ(totals(), u"2/3 (отфильтровано)  всего 4|3");
    EXPECT_EQ(Current(u"Name"_s), u"Борис");
}

TEST_F(ShownTable, IsAsItWasAfterAPreview) {
    Set(u"qdfMain.Totals"_s, u"ID|Общее количество"_s);
    grid.OpenGrid();
    GridControl& rows = grid.MainGrid();
    const int city = rows.FindColumn(u"City"_s)->ColIndex();
    const auto look = [&] {
        return u"%1 of %2, column %3, new line %4, total %5"_s.arg(grid.AbsolutePozition())
            .arg(grid.RecordCount())
            .arg(rows.Col() - city)
            .arg(int(rows.GetAddState()))
            .arg(rows.FindColumn(u"ID"_s)->FooterText());
    };
    Connection colleague;
    colleague.Open(path);
    for (const bool isOnNewLine : {false, true}) {
        if (isOnNewLine)
            ASSERT_TRUE(rows.GoToNewLine());
        else
            grid.MoveNext();
        rows.SetCol(city);
        const QString before = look();
        colleague.Execute(u"INSERT INTO tblMain (Name) VALUES ('Глеб')"_s);
        const QString all = Value(u"SELECT COUNT(*) FROM tblMain"_s).toString();
        TableGrid::Of(rows).WithMatchingRows(
            [&] { EXPECT_EQ(rows.FindColumn(u"ID"_s)->FooterText(), all) << "is printed"; });
        EXPECT_EQ(look(), before);
    }
}

// The next visit would go to a patient whom the user has not even seen, and a tick to her visit.
TEST_F(ShownTable, DropsAClickAtFormerRowsThatWaitsForALock) {
    const auto copy = [&](const QString& rows) { db.Con().Execute(u"INSERT INTO %1"_s.arg(rows)); };
    for (int i = 0; i < 6; ++i)
        copy(u"tblMain (Name, City) SELECT Name, City FROM tblMain"_s);
    copy(u"tblVisits (MainID) SELECT ID FROM tblMain"_s);
    for (int i = 0; i < 4; ++i)
        copy(u"tblVisits (MainID) SELECT MainID FROM tblVisits"_s);
    Set(u"qdfMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s);
    // After a save the rows have moved.
    Set(u"qdfMain.Triggers"_s,
        TriggersToText({{.when = Trigger::When::Update,
                         .sql = u"DELETE FROM tblMain WHERE ID = <ID> + 2"_s}}));
    grid.OpenGrid();
    Connection colleague;
    colleague.Open(path);
    for (const bool isLocked : {true, false}) {
        const QString city = isLocked ? u"Ржев"_s : u"Старица"_s;
        const struct {
            GridControl* clicked;
            std::function<void()> step;
            bool changesRows = true;
        } steps[] = {
            {&grid.MainGrid(), [&] { grid.Refresh({.keepPoz = true}); }, false},
            {&grid.MainGrid(),
             [&] {
                 grid.SetFiltersFullString(u"|-1|И||City|=|%1|"_s.arg(city));
                 grid.Refresh();
             }},
            {&grid.MainGrid(),
             [&] {
                 grid.MainGrid().FindColumn(u"Paid"_s)->SetValue(isLocked ? -1 : 0);
                 grid.MainGrid().Update();
             }},
            {grid.GetCurrentSubGrid(), [&] { grid.MoveNext(); }},
        };
        for (const auto& [clicked, step, changesRows] : steps) {
            grid.MoveFirst();
            QCoreApplication::processEvents();
            std::jthread saving;
            if (isLocked) {
                colleague.File().Run("BEGIN EXCLUSIVE");
                saving = std::jthread([&] {
                    std::this_thread::sleep_for(700ms);
                    colleague.File().Run("ROLLBACK");
                });
            }
            User::Clicks(*clicked->findChild<QTableView*>()->viewport());
            step();
            for (int turn = 0; turn < 3; ++turn)
                QCoreApplication::processEvents();
            EXPECT_EQ(clicked->DataSource()->AbsolutePosition() == 1, isLocked && changesRows);
        }
    }
}

TEST_F(ShownTable, ShowsWhatWasFilteredBeforeAnythingIsTypedThere) {
    grid.OpenGrid();
    grid.SetFilterBarVisible(true);
    grid.SetFiltersFullString(u"|-1|И||Name|=||"_s);
    const GridControl& filters = *grid.findChild<GridControl*>(u"grdFilters"_s);
    user.Click(CellOf(filters, 0, u"Value"_s));
    user.Type(u"Анна"_s);
    const Spot city = CellOf(grid.MainGrid(), 2, u"City"_s);
    // The button is down while the filter is applied.
    user.Drag(city, city.point);
    EXPECT_EQ(Shown(u"Name"_s), u"Анна");
    user.Type(u"Х"_s);
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain WHERE City = 'Х'"_s).toInt(), 0);
}

TEST_F(ShownTable, HearsWhatIsTypedAfterAButtonHasEndedAFilter) {
    grid.OpenGrid();
    grid.resize(1600, 400);
    grid.SetFiltersFullString(u"|-1|И||City|=|Ржев|"_s);
    grid.Refresh();
    user.Click(CellOf(grid.MainGrid(), 1, u"City"_s));
    auto* button = grid.MainToolbar().findChild<QAction*>(u"FiltersUncheck"_s);
    button->setVisible(true);
    QCoreApplication::processEvents();
    user.Click(*grid.MainToolbar().widgetForAction(button));
    QCoreApplication::processEvents();
    EXPECT_EQ(grid.RecordCount(), 3);
    user.Type(u"Х"_s);
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain WHERE City = 'Х'"_s).toInt(), 1);
}

// His rights on the fields can't be asked for meanwhile.
TEST_F(ShownTable, BeginsTheSearchOfAnOrdinaryUserUnderALockToo) {
    const MessageLog told;
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions(PermissionRules::FromText(u"tblMain|Paid|NO"_s, {}));
    grid.OpenGrid();
    grid.SetFilterBarVisible(true);
    grid.SetFiltersFullString(u"|-1|И||Name|=|Вера|"_s);
    grid.Refresh();
    ASSERT_EQ(Shown(u"Name"_s), u"Вера");
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    Connection colleague;
    colleague.Open(path);
    for (const bool isLockedBefore : {false, true}) {
        const QString name = isLockedBefore ? u"Борис"_s : u"Анна"_s;
        if (isLockedBefore)
            colleague.File().Run("BEGIN EXCLUSIVE");
        user.Click(CellOf(grid.Filters().Grid(), 0, u"Value"_s));
        user.Press(Qt::Key_F2);
        user.Press(Qt::Key_A, Qt::ControlModifier);
        if (!isLockedBefore)
            colleague.File().Run("BEGIN EXCLUSIVE");
        user.Type(name + u'\n');
        QCoreApplication::processEvents();
        EXPECT_EQ(grid.RecordCount(), 0) << "nobody is taken for the patient who is searched for";
        EXPECT_EQ(told.boxes + told.errors, QStringList());

        colleague.File().Run("ROLLBACK");
        EXPECT_TRUE(grid.Refresh());
        EXPECT_EQ(Shown(u"Name"_s), name);
    }
    db.SetPermissions({});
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

TEST_F(ShownTable, LeavesNothingOfATableThatItCloses) {
    Set(u"tblMain.TableDescription"_s, u"Картотека"_s);
    grid.OpenGrid();
    const QString columns = Columns();
    grid.CloseGrid();
    EXPECT_TRUE(grid.IsClosed());
    EXPECT_EQ(Columns(), u"");
    EXPECT_EQ(grid.TableCaption() + grid.TableDescription(), u"");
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
    EXPECT_EQ(told.boxes.size(), 3) << "why, and that the row is lost";
    grid.OpenGrid();
    EXPECT_TRUE(grid.Enable());
    EXPECT_EQ(Current(u"Name"_s), u"Ольга");
}

// Events run while a text stands in the status line, and they may close the table.
TEST_F(ShownTable, MayBeClosedWhileItTellsWhatItDoes) {
    struct Closing : MessageLog {
        explicit Closing(MyGrid& table) : grid(table) {}
        void ShowStatus(const QString& text, double seconds) override {
            MessageLog::ShowStatus(text, seconds);
            if (statuses.size() == last)
                grid.CloseGrid();
        }
        MyGrid& grid;
        int last = 0;
    };
    Closing told(grid);
    Set(u"1.qdfMain.TreeVisible"_s, u"1"_s);
    const QString unreadable = u"|-1|И||Born|>|01.01.1900 AND Left(Name) = 'x'|"_s;
    for (const QString& filter : {QString(), unreadable}) {
        for (int last = 1; last <= told.statuses.size() + 1; ++last) {
            told.last = 0;
            grid.OpenGrid();
            grid.SetFiltersFullString(filter);
            told.statuses.clear();
            told.last = last;
            grid.Refresh({.statusText = u"Обновление..."_s, .refreshTree = true, .goToId = 77});
            const bool isClosed = told.statuses.size() >= last;
            const std::string when = told.statuses.join(u'\n').toStdString();
            EXPECT_EQ(grid.IsClosed(), isClosed) << when;
            EXPECT_EQ(Columns().isEmpty(), isClosed) << when;
            EXPECT_EQ(grid.TotalCount(), isClosed ? 0 : 3) << when;
        }
    }
    EXPECT_TRUE(told.statuses.value(1).startsWith(u"ОШИБКА"));
}

TEST_F(ShownTable, IsSortedByHeadingsClickedWithShift) {
    const QString stored = u"City, Name, Paid, ID"_s;
    Set(u"1.qdfMain.GridSort"_s, stored);
    grid.OpenGrid();
    const auto letGoOfShift = [&] {
        QKeyEvent released(QEvent::KeyRelease, Qt::Key_Shift, Qt::NoModifier);
        QCoreApplication::sendEvent(&grid, &released);
        return Stored(u"1.qdfMain.GridSort"_s);
    };
    EXPECT_EQ(letGoOfShift(), stored) << "whoever types capitals sorts nothing";

    User::Types(grid, Qt::Key_Shift, Qt::ShiftModifier);
    QCoreApplication::processEvents();
    GridControl& rows = grid.MainGrid();
    for (const QString& field : {u"City"_s, u"Paid"_s})
        rows.Events().HeadClick(*rows.FindColumn(field));
    EXPECT_EQ(letGoOfShift(), u"City DESC, Name, Paid DESC, ID");
    EXPECT_EQ(Shown(u"Name"_s), u"Анна, Борис, Вера");
    User::Types(grid, Qt::Key_Shift);
    QCoreApplication::processEvents();
}

TEST_F(ShownTable, TakesSortLevelsWithCtrlOrAltToo) {
    grid.OpenGrid();
    for (const auto& [key, modifier] : {std::pair(Qt::Key_Control, Qt::ControlModifier),
                                        std::pair(Qt::Key_Alt, Qt::AltModifier)}) {
        grid.DoSort(grid.MainGrid(), {});
        user.Hold(key);
        for (const QString& field : {u"City"_s, u"Name"_s})
            user.Click(HeadingOf(grid.MainGrid(), field), modifier);
        user.Release(key);
        EXPECT_EQ(Shown(u"Name"_s), u"Борис, Вера, Анна");
    }
}

TEST_F(ShownTable, PaintsAColourExampleInItsColour) {
    db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN ColorExample TEXT(20)"_s);
    db.Con().Execute(u"UPDATE tblMain SET ColorExample = '255' WHERE ID = 1"_s);
    grid.SetDbTable(u"tblMain"_s);
    grid.OpenGrid();
    const auto colourOf = [&](int row) {
        const Spot cell = CellOf(grid.MainGrid(), row, u"ColorExample"_s);
        return cell.widget->grab().toImage().pixelColor(cell.point);
    };
    EXPECT_EQ(colourOf(0), QColor(Qt::red));
    EXPECT_EQ(colourOf(1), grid.palette().color(QPalette::Base));
}

TEST_F(ShownTable, StoresItsFiltersWithEachReload) {
    grid.OpenGrid();
    const QString filters = u"|-1|И||City|=|Ржев|"_s;
    grid.SetFiltersFullString(filters);
    grid.Refresh();
    EXPECT_EQ(Stored(u"1.qdfMain.Filters"_s), filters);
}

TEST_F(ShownTable, GetsABranchForARecordAddedOutsideTheChosenOne) {
    Set(u"qdfMain.TreeLevels"_s, u"City|Ascending|FromTable"_s);
    Set(u"1.qdfMain.TreeVisible"_s, u"1"_s);
    grid.OpenGrid();
    TreeBox& tree = grid.Tree().Tree();
    tree.setCurrentItem(tree.topLevelItem(0)->child(0));
    db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Глеб', 'Тверь')"_s);
    grid.Refresh({.goToId = 4});
    EXPECT_EQ(Current(u"Name"_s), u"Глеб");
    EXPECT_EQ(tree.topLevelItem(0)->childCount(), 3);
}

TEST_F(ShownTable, KeepsTheUsersPlaceWhenTheChosenBranchIsGone) {
    Set(u"qdfMain.TreeLevels"_s, u"City|Ascending|FromTable"_s);
    Set(u"1.qdfMain.TreeVisible"_s, u"1"_s);
    grid.OpenGrid();
    TreeBox& tree = grid.Tree().Tree();
    tree.setCurrentItem(tree.topLevelItem(0)->child(1));
    grid.Refresh();
    ASSERT_EQ(grid.RecordCount(), 1);
    db.Con().Execute(u"UPDATE tblMain SET City = 'Тверь' WHERE ID = 2"_s);
    grid.Refresh({.keepPoz = true, .refreshTree = true});
    EXPECT_EQ(grid.RecordCount(), 3);
    EXPECT_EQ(Current(u"Name"_s), u"Анна");
}

TEST_F(ShownTable, RunsWhatIsTypedInPlaceOfItsQuery) {
    Set(u"1.qdfMain.GridSort"_s, u"Name DESC"_s);
    grid.OpenGrid();
    grid.SetSqlVisible(true);
    grid.Refresh();
    EXPECT_EQ(Stored(u"1.qdfMain.GridSort"_s), u"Name DESC") << "nothing was typed";

    const auto run = [&](const QString& sql) {
        grid.Filters().SetSql(sql);
        return grid.Refresh();
    };
    for (const QString& wrong : {u"DELETE FROM tblMain"_s, u"SELECT Gone FROM tblMain"_s}) {
        EXPECT_FALSE(run(wrong));
        EXPECT_FALSE(grid.findChild<QLabel*>(u"lblError"_s)->isHidden());
        EXPECT_EQ(grid.Filters().Sql(), wrong) << "the user can still mend it";
    }
    EXPECT_TRUE(run(u"SELECT Name FROM tblMain ORDER BY Name"_s));
    EXPECT_EQ(Stored(u"1.qdfMain.GridSort"_s), u"Name");
    EXPECT_EQ(grid.KeyFieldValue(), 0);
    EXPECT_TRUE(run(u"SELECT Name, ID FROM tblMain WHERE ID = 3"_s));
    EXPECT_EQ(grid.KeyFieldValue(), 3);
    EXPECT_TRUE(
        run(u"SELECT Name, UserName FROM tblMain INNER JOIN tblUsers "
            "ON tblMain.ID = tblUsers.ID"_s));
    EXPECT_EQ(Columns(), u"Name, UserName");

    grid.DoSort(grid.MainGrid(), u"City"_s);
    EXPECT_EQ(Columns(), u"ID, Born, Name, City, Paid, NameCalc");
    EXPECT_EQ(grid.Filters().Sql(), u"SELECT * FROM [qdfMain] ORDER BY [City], [ID]");
}

TEST_F(ShownTable, KnowsItsRecordsByTheirOwnKey) {
    for (const QString& visit : {u"7, 100"_s, u"7, 200"_s})
        db.Con().Execute(u"INSERT INTO tblVisits (MainID, Price) VALUES (%1)"_s.arg(visit));
    db.Con().Execute(u"CREATE VIEW qdfVisits AS SELECT MainID, Price, ID FROM tblVisits"_s);
    grid.SetDbTable(u"qdfVisits"_s);
    grid.OpenGrid();
    EXPECT_TRUE(grid.GoToRecord(u"2"_s));
    EXPECT_EQ(Current(u"Price"_s), u"200");
    EXPECT_EQ(grid.KeyFieldValue(), 2);
}

TEST_F(ShownTable, RemembersNothingWhileItIsClosed) {
    grid.SetFilterBarVisible(true);
    grid.UpdateGridSort(grid.MainGrid(), u"Name"_s);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings"_s), 0);
    EXPECT_EQ(grid.KeyFieldValue(), 0);
    for (const auto& [name, tab] : {std::pair(u"x"_s, 0), {u"mgrdMain"_s, 0}, {u"mgrd12"_s, 12}}) {
        grid.setObjectName(name);
        EXPECT_EQ(grid.MainTab(), tab);
    }
}
