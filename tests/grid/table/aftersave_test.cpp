#include "db/rows/formstate.h"
#include "grid/editing/records.h"
#include "grid/tree/treepane.h"
#include "ui/controls/treebox.h"
#include "util/values/adotype.h"

#include <QDeadlineTimer>
#include <QLabel>
#include <QTableView>

#include <sqlite3.h>

using namespace Qt::StringLiterals;

namespace {

/// Three patients sorted by name, with totals under them. The user ticks "Paid" of the first one.
struct AfterSave : Records {
    AfterSave() {
        Set(u"1.qdfMain.GridSort"_s, u"Name"_s);
        Set(u"qdfMain.Totals"_s, u"NameCalc|Сумма"_s);
        SetTrigger(u"UPDATE tblMain SET Born = #2020-01-02# WHERE ID = <ID>"_s);
        grid.resize(1000, 600);
    }

    void SetTrigger(const QString& sql) {
        Recordset triggers;
        triggers.AppendField(u"TurnOn"_s, Ado::Boolean);
        triggers.AppendField(u"When"_s, Ado::VarChar);
        triggers.AppendField(u"Sql"_s, Ado::VarChar);
        triggers.Open();
        triggers.AddNew();
        triggers.Fields(0).SetValue(true);
        triggers.Fields(1).SetValue(u"WhenUpdate"_s);
        triggers.Fields(2).SetValue(sql);
        triggers.Update();
        Set(u"qdfMain.Triggers"_s, RecordsetToXml(&triggers, {.recordTag = u"Trigger"_s}));
    }
    void SetView(const QString& select) {
        db.Con().Execute(u"DROP VIEW qdfMain"_s);
        db.Con().Execute(u"CREATE VIEW qdfMain AS "_s + select);
    }

    /// Ticks the box and returns which of the queries over the whole table ran.
    QString Tick() {
        QStringList ran;
        const auto note = [](unsigned, void* list, void*, void* text) {
            const QByteArray sql(static_cast<const char*>(text));
            auto& ran = *static_cast<QStringList*>(list);
            // Whether the saved record still matches is asked by its key.
            if (sql.startsWith("SELECT t0.[ID] FROM [tblMain]") &&
                !sql.contains("WHERE ((t0.[ID] IN"))
                ran += u"keys"_s;
            else if (sql.startsWith("SELECT COUNT(*) FROM [tblMain]"))
                ran += u"count"_s;
            else if (sql.startsWith("SELECT SUM(") && sql.contains("FROM [tblMain]"))
                ran += u"totals"_s;
            return 0;
        };
        sqlite3_trace_v2(db.Con().File().Handle(), SQLITE_TRACE_STMT, note, &ran);
        user.Click(CellOf(grid.MainGrid(), 0, u"Paid"_s));
        sqlite3_trace_v2(db.Con().File().Handle(), 0, nullptr, nullptr);
        return ran.join(u' ');
    }

    /// Returns the cells, the totals and the number of records as they are drawn.
    QString Screen() const {
        const QAbstractItemModel& model = *grid.MainGrid().findChild<QTableView*>()->model();
        QStringList texts = {grid.findChild<QLabel*>(u"txtTotalCount"_s)->text()};
        for (const GridColumn* column : grid.MainGrid().ColumnsInOrder()) {
            for (int line = 0; line < grid.RecordCount(); ++line)
                texts += model.index(line, column->ColIndex()).data().toString();
            texts += column->FooterText();
        }
        return texts.join(u'|');
    }
    void ExpectNothingStale() {
        const QString shown = Screen();
        grid.Refresh({.keepPoz = true, .keepSaved = true});
        EXPECT_EQ(shown, Screen());
    }
};

struct Case {
    const char* name;
    void (*setUp)(AfterSave& test);
    QString readAgain;
};

void PrintTo(const Case& each, std::ostream* out) {
    *out << each.name;
}

const Case cases[] = {
    {"NothingDependsOnTheTick", [](AfterSave&) {}, {}},
    {"NoTrigger", [](AfterSave& test) { test.Set(u"qdfMain.Triggers"_s, {}); }, {}},
    {"SortedByTheField", [](AfterSave& test) { test.Set(u"1.qdfMain.GridSort"_s, u"Paid DESC"_s); },
     u"keys"_s},
    {"SortedByWhatTheTriggerSets",
     [](AfterSave& test) { test.Set(u"1.qdfMain.GridSort"_s, u"Born"_s); }, u"keys"_s},
    {"Filtered", [](AfterSave& test) { test.Set(u"1.qdfMain.Filters"_s, u"|-1|И||Paid|=|Нет|"_s); },
     u"keys totals"_s},
    {"HiddenByARecordRule",
     [](AfterSave& test) {
         test.db.SetUser({.id = 1, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
         test.db.SetPermissions(
             {.records = {{u"qdfMain"_s, u"Paid"_s, u"="_s, u"Да"_s, Permission::Hidden}}});
     },
     u"keys totals"_s},
    {"LeftOutByTheView",
     [](AfterSave& test) {
         test.SetView(u"SELECT *, LEN(Name) AS NameCalc FROM tblMain WHERE NOT Paid"_s);
     },
     u"keys count totals"_s},
    {"TotalOfTheField", [](AfterSave& test) { test.Set(u"qdfMain.Totals"_s, u"Paid|Сумма"_s); },
     u"totals"_s},
    {"TotalOfAFormulaOverTheField",
     [](AfterSave& test) { test.SetView(u"SELECT *, IIf(Paid, 0, 9) AS NameCalc FROM tblMain"_s); },
     u"totals"_s},
    {"TriggerOnOtherRows",
     [](AfterSave& test) { test.SetTrigger(u"UPDATE tblMain SET Name = 'Ия' WHERE ID = 1"_s); },
     u"keys totals"_s},
    {"TriggerThatFindsNoRow",
     [](AfterSave& test) { test.SetTrigger(u"UPDATE tblMain SET Name = 'Ия' WHERE ID = 99"_s); },
     u"totals"_s},
    {"TriggerThatAddsARow",
     [](AfterSave& test) { test.SetTrigger(u"INSERT INTO tblMain (Name) VALUES ('Ян')"_s); },
     u"keys count totals"_s},
    {"TriggerOnAJoinedTable",
     [](AfterSave& test) {
         test.SetView(
             u"SELECT tblMain.*, LEN(Drug) AS NameCalc FROM tblMain LEFT JOIN tblDrugs "
             "ON tblMain.ID = tblDrugs.ID"_s);
         test.SetTrigger(u"UPDATE tblDrugs SET Drug = 'Бинт'"_s);
     },
     u"totals"_s},
};

struct AfterSaveCases : AfterSave, testing::WithParamInterface<Case> {};

}  // namespace

TEST_P(AfterSaveCases, ReadsAgainExactlyWhatCanHaveChanged) {
    GetParam().setUp(*this);
    Open(u"qdfMain"_s);
    EXPECT_EQ(Tick(), GetParam().readAgain);
    EXPECT_EQ(db.CountTotal(u"tblMain"_s, u"Paid"_s), 1);
    ExpectNothingStale();
}

INSTANTIATE_TEST_SUITE_P(, AfterSaveCases, testing::ValuesIn(cases),
                         testing::PrintToStringParamName());

TEST_F(AfterSave, ARowStaysInABranchThatItHasLeftUntilTheUserReloads) {
    Set(u"qdfMain.TreeLevels"_s, u"City|Ascending|FromTable"_s);
    Set(u"1.qdfMain.TreeVisible"_s, u"1"_s);
    SetTrigger(u"UPDATE tblMain SET City = 'Тверь' WHERE ID = <ID>"_s);
    Open(u"qdfMain"_s);
    TreeBox& tree = grid.Tree().Tree();
    QCoreApplication::processEvents();
    user.Click({*tree.viewport(), tree.visualItemRect(tree.topLevelItem(0)->child(0)).center()});
    ASSERT_EQ(grid.RecordCount(), 2);
    const QString name = Current(u"Name"_s);
    EXPECT_EQ(Tick(), u"keys totals");
    EXPECT_EQ(grid.RecordCount(), 2);
    EXPECT_EQ(Current(u"Name"_s), name);
    ExpectNothingStale();
    grid.Refresh({.keepPoz = true});
    EXPECT_EQ(grid.RecordCount(), 1);
}

TEST_F(AfterSave, ARecordThatItsViewLeavesOutIsMissedAloud) {
    SetView(u"SELECT *, LEN(Name) AS NameCalc FROM tblMain WHERE NOT Paid"_s);
    Open(u"qdfMain"_s);
    const QLabel& problem = *grid.findChild<QLabel*>(u"lblError"_s);
    const QString name = Current(u"Name"_s);
    Tick();
    EXPECT_NE(Current(u"Name"_s), name);
    EXPECT_FALSE(problem.isHidden());
    grid.Refresh();
    EXPECT_TRUE(problem.isHidden());

    db.Con().Execute(u"INSERT INTO tblMain (ID, Name, Paid) VALUES (70, 'Ян', True)"_s);
    grid.Refresh({.goToId = 70, .afterSave = true});
    EXPECT_FALSE(problem.isHidden());
}

TEST_F(AfterSave, TheSubTableShowsWhatATriggerDidThere) {
    SetTrigger(u"DELETE FROM tblVisits WHERE MainID = <ID>"_s);
    Open(u"qdfMain"_s);
    const GridControl& visits = *grid.GetCurrentSubGrid();
    ASSERT_EQ(visits.DataSource()->RecordCount(), 1);
    EXPECT_EQ(Tick(), QString());
    EXPECT_EQ(visits.DataSource()->RecordCount(), 0);
}

TEST_F(AfterSave, AReloadReadsTheRowsBelowOnce) {
    Open(u"qdfMain"_s);
    int reads = 0;
    const auto note = [](unsigned, void* count, void*, void* sql) {
        const QByteArrayView text(static_cast<const char*>(sql));
        *static_cast<int*>(count) += text.startsWith("SELECT t0.[ID] FROM [tblVisits]");
        return 0;
    };
    sqlite3_trace_v2(db.Con().File().Handle(), SQLITE_TRACE_STMT, note, &reads);
    grid.Refresh();
    sqlite3_trace_v2(db.Con().File().Handle(), 0, nullptr, nullptr);
    EXPECT_EQ(reads, 1);
}

TEST_F(AfterSave, TotalsIncludeTheRowsOfOtherUsersAsSoonAsTheListDoes) {
    Set(u"1.qdfMain.GridSort"_s, u"Paid DESC"_s);
    Open(u"qdfMain"_s);
    Connection other;
    other.Open(path);
    other.Execute(u"INSERT INTO tblMain (Name) VALUES ('Глеб')"_s);
    EXPECT_EQ(Tick(), u"keys count totals");
    ExpectNothingStale();

    other.Execute(u"UPDATE tblMain SET Name = 'Ян'"_s);
    grid.Refresh();
    EXPECT_EQ(grid.MainGrid().FindColumn(u"NameCalc"_s)->FooterText(), u"8");
}

TEST_F(Records, StayMarkedUntilTheUserAsksForAReload) {
    Open(u"qdfMain"_s);
    GridControl& below = *grid.GetCurrentSubGrid();
    const auto marked = [&](const GridControl& rows) {
        QStringList keys;
        const std::unique_ptr<Recordset> clone = rows.DataSource()->Clone();
        for (const QVariant& bookmark : rows.SelBookmarks()) {
            clone->SetBookmark(bookmark);
            keys += clone->Fields(u"ID"_s).Value().toString();
        }
        return keys.join(u' ');
    };
    const auto comeBack = [&] {
        grid.Refresh({.keepPoz = true, .keepSaved = true, .ifWritten = true});
    };
    Mark({3, 1, 2});
    below.SetSelBookmarks({below.DataSource()->BookmarkAt(2), below.DataSource()->BookmarkAt(1)});
    comeBack();
    EXPECT_EQ(marked(grid.MainGrid()), u"3 1 2");
    EXPECT_EQ(marked(below), u"2 1");

    // While a colleague saves, the rows can't be read, and then they are read by themselves.
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    Connection colleague;
    colleague.Open(path);
    colleague.File().Run("BEGIN EXCLUSIVE");
    comeBack();
    colleague.File().Run("COMMIT");
    const QLabel& problem = *grid.findChild<QLabel*>(u"lblError"_s);
    EXPECT_TRUE(problem.isVisible());
    for (const QDeadlineTimer deadline(10'000); problem.isVisible() && !deadline.hasExpired();)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    EXPECT_EQ(marked(grid.MainGrid()), u"3 1 2");
    EXPECT_EQ(marked(below), u"2 1");

    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 2"_s);
    Set(u"1.qdfMain.GridSort"_s, u"Name DESC"_s);
    comeBack();
    EXPECT_EQ(marked(grid.MainGrid()), u"3 1");
    EXPECT_EQ(marked(below), u"2 1");
    grid.GoToRecord(u"3"_s);
    grid.GoToRecord(u"1"_s);
    EXPECT_EQ(marked(below), u"");
    below.SetSelBookmarks({below.DataSource()->BookmarkAt(2), below.DataSource()->BookmarkAt(1)});
    Press(u"Refresh"_s);
    EXPECT_EQ(marked(grid.MainGrid()) + marked(below), u"");

    for (const int current : {1, 3}) {
        grid.GoToRecord(QString::number(current));
        Mark({1});
        db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Аня')"_s);
        comeBack();
        EXPECT_EQ(marked(grid.MainGrid()), current == 1 ? u"1" : u"");
    }

    // Here a bookmark is only the number of a row.
    db.Con().Execute(u"CREATE VIEW qdfCities AS SELECT DISTINCT City FROM tblMain"_s);
    Open(u"qdfCities"_s);
    Mark({1});
    db.Con().Execute(u"INSERT INTO tblMain (City) VALUES ('Абакан')"_s);
    comeBack();
    EXPECT_TRUE(grid.MainGrid().SelBookmarks().isEmpty());
}
