#include "grid/table/commands/rowcommands.h"

#include "grid/editing/records.h"
#include "grid/editing/rowactions.h"
#include "grid/gridwindow.h"

#include <QAction>
#include <QToolBar>

using namespace Qt::StringLiterals;

TEST_F(Records, GoWithWhatBelongsToThem) {
    Open(u"qdfMain"_s);
    host.checked.reset();
    Press(u"Delete"_s);
    EXPECT_EQ(Left(), u"1 2 3|1 2 3|11 12 22") << "cancelled";
    EXPECT_EQ(host.offered, QStringList(u"tblVisits"_s));

    host.checked = Checked{};
    grid.GoToRecord(u"2"_s);
    Press(u"Delete"_s);
    EXPECT_EQ(Left(), u"1 3|1 2 3|11 12") << "the user keeps the visit, a link without an end goes";
    EXPECT_EQ(Current(u"ID"_s), u"3") << "the next one";

    host.checked = Checked{.items = {0}};
    grid.GoToRecord(u"1"_s);
    Press(u"Delete"_s);
    EXPECT_EQ(Left(), u"3|3|");
    Press(u"Delete"_s);
    EXPECT_EQ(
        told.questions,
        QStringList(
            u"Удалить текущую запись (ID=3) из таблицы \"qdfMain\" (qdfMain)?\n\nБорис, Ржев, 5"_s));
    EXPECT_EQ(Left(), u"|3|");
    EXPECT_FALSE(grid.MainToolbar().findChild<QAction*>(u"Delete"_s)->isEnabled());
}

TEST_F(Records, GoTogetherOrNotAtAll) {
    db.Con().File().Run(
        "CREATE TRIGGER Keep BEFORE DELETE ON tblMain WHEN old.ID = 2 "
        "BEGIN SELECT RAISE(ABORT, 'no'); END");
    Open(u"qdfMain"_s);
    Mark({1, 2});
    Press(u"Delete"_s);
    EXPECT_EQ(Left(), u"1 2 3|1 2 3|11 12 22");
    EXPECT_EQ(told.errors.size(), 1);
    EXPECT_EQ(told.boxes, QStringList()) << "no success is told";
}

TEST_F(Records, AreMarkedAndDeletedByKey) {
    Open(u"qdfMain"_s);
    Mark({3, 1});
    Type(grid.MainGrid(), Qt::Key_Delete);
    EXPECT_EQ(Left(), u"2|3|22");
    EXPECT_TRUE(told.questions.value(0).startsWith(
        u"Удалить выделенные записи из таблицы \"qdfMain\" (всего 2)?"));
    EXPECT_TRUE(told.boxes.value(0).endsWith(
        u"\"qdfMain\": 2, \"tblVisits\": 2, \"tblDrugs\" (ссылки): 2"));
}

TEST_F(Records, AreNamedWhenOnlyOneIsMarked) {
    Open(u"qdfMain"_s);
    Mark({3});
    grid.GoToRecord(u"1"_s);
    told.answer = false;
    Press(u"Delete"_s);
    EXPECT_TRUE(told.questions.value(0).contains(u"Борис"_s))
        << qPrintable(told.questions.join(u' '));
    EXPECT_EQ(Current(u"ID"_s), u"3") << "and stands before the user's eyes";
}

TEST_F(Records, MayBeGoneAlready) {
    Open(u"qdfMain"_s);
    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 1"_s);
    Press(u"Delete"_s);
    EXPECT_EQ(told.questions, QStringList());
    Mark({1, 2});
    Press(u"Delete"_s);
    EXPECT_EQ(Left().section(u'|', 0, 0), u"3");
}

TEST_F(Records, AreAskedAboutAgainWhenAColleagueHasLinkedToThemMeanwhile) {
    struct : MessageLog {
        bool AskYesNo(const QString& question, const QString& title) override {
            // The second answer is no.
            answer = !booked.isEmpty();
            for (const QString& sql : std::exchange(booked, {}))
                CDb::Instance().Con().Execute(sql);
            return MessageLog::AskYesNo(question, title);
        }
        QStringList booked;
    } busy;
    db.Con().Execute(u"CREATE TABLE tblBills (ID AutoIncrement PRIMARY KEY, VisitID INTEGER)"_s);
    Open(u"qdfMain"_s);
    const QString visit = u"INSERT INTO tblVisits (MainID) VALUES (3)"_s;

    grid.GoToRecord(u"3"_s);
    busy.booked = {visit};
    host.checked.reset();
    Press(u"Delete"_s);
    EXPECT_EQ(host.offered, QStringList(u"tblVisits"_s)) << "there was none to offer before";
    Mark({2, 3});
    busy.booked = {u"DELETE FROM tblVisits WHERE MainID = 3"_s, visit};
    Press(u"Delete"_s);
    EXPECT_EQ(Left().section(u'|', 0, 0), u"1 2 3");

    grid.GoToRecord(u"1"_s);
    busy.booked = {u"INSERT INTO tblBills (VisitID) VALUES (1)"_s};
    EXPECT_FALSE(DeleteSelectedRows(*grid.GetCurrentSubGrid()));
    ASSERT_EQ(busy.questions.size(), 5);
    EXPECT_TRUE(busy.questions[2].contains(u"кто-то добавил связанные записи"));
    EXPECT_TRUE(busy.questions[4].contains(u"\"tblBills\" (1)"));
    EXPECT_EQ(busy.errors, QStringList());
    Messages::Install(&told);
}

TEST_F(Records, OfAFilteredTableGoAsShown) {
    Open(u"qdfMain"_s);
    grid.SetFiltersFullString(u"|-1|И||City|=|Ржев|"_s);
    grid.Refresh();
    ASSERT_EQ(grid.RecordCount(), 2);
    // Came meanwhile: nobody has seen it.
    db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Нина', 'Ржев')"_s);
    Press(u"DeleteAll"_s);
    EXPECT_TRUE(told.questions.value(0).startsWith(u"Удалить все показанные записи"));
    EXPECT_EQ(Left(), u"2 4|3|22");
}

TEST_F(Records, GoByTheHundredThousand) {
    Transaction transaction(db.Con());
    for (int i = 0; i < 100'000; ++i)
        db.Con().Execute(u"INSERT INTO tblMain (City) VALUES ('Тверь')"_s);
    transaction.Commit();
    Open(u"qdfMain"_s);
    grid.SetFiltersFullString(u"|-1|И||City|=|Тверь|"_s);
    grid.Refresh();
    Press(u"DeleteAll"_s);
    EXPECT_EQ(Left(), u"1 2 3|1 2 3|11 12 22");
}

TEST_F(Records, StayWhenTheRulesProtectThem) {
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions(
        {.records = {{u"tblMain"_s, u"Name"_s, u"="_s, u"Анна"_s, Permission::ReadOnly},
                     {u"tblVisits"_s, u"Price"_s, u"="_s, u"10"_s, Permission::Hidden}}});
    Open(u"qdfMain"_s);
    grid.GoToRecord(u"2"_s);
    Press(u"Delete"_s);
    EXPECT_EQ(told.questions, QStringList());
    Mark({1, 2});
    Press(u"Delete"_s);
    EXPECT_EQ(Left(), u"2 3|2 3|22");

    Open(u"tblUsers"_s);
    DeleteRows(grid);
    DeleteAllRows(grid);
    DuplicateRow(grid);
    EXPECT_FALSE(StartNewRow(grid.MainGrid()));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblUsers"_s), 3) << "accounts are an administrator's";
}

TEST_F(Records, LeaveTheVisitsThatARuleProtects) {
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    db.SetPermissions(
        {.records = {{u"tblVisits"_s, u"Price"_s, u"="_s, u"30"_s, Permission::ReadOnly}}});
    Open(u"qdfMain"_s);
    user.Click(SelectorOf(grid.MainGrid(), 0));
    user.Press(Qt::Key_Delete);
    EXPECT_EQ(Left(), u"2 3|1 3|22");
}

// Its first field ends in "ID" like a key, and many pairs have the same value there.
TEST_F(Records, WithoutAKeyGoAlone) {
    Open(u"tblMain_tblDrugs"_s);
    Press(u"Delete"_s);
    EXPECT_EQ(Left(), u"1 2 3|1 2 3|12 22");
}

TEST_F(Records, BelowTakeNothingThatMayOnlyBeRead) {
    db.Con().Execute(
        u"CREATE TABLE tblCities (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY "
        "KEY, City TEXT(50))"_s);
    for (const QString& city : {u"Ржев"_s, u"Ржев"_s})
        db.Con().Execute(u"INSERT INTO tblCities (City) VALUES ('%1')"_s.arg(city));
    const auto deleteCity = [&](const QString& readOnly) {
        db.StoreSetting(u"tblCities.SubTables"_s,
                        u"qdfMain|Один-ко-многим|City|=|City||"_s + readOnly);
        Open(u"tblCities"_s);
        Press(u"Delete"_s);
        return Left().section(u'|', 0, 0);
    };
    EXPECT_EQ(deleteCity(u"0"_s), u"1 2 3") << "they belong to its namesake too";
    db.Con().Execute(u"CREATE UNIQUE INDEX City ON tblCities (City)"_s);
    db.Con().Execute(u"INSERT INTO tblCities (City) VALUES ('Старица')"_s);
    EXPECT_EQ(deleteCity(u"1"_s), u"1 2 3");
    EXPECT_EQ(deleteCity(u"0"_s), u"1 3");
}

TEST_F(Records, AreTypedInTheGrid) {
    db.Con().Execute(u"CREATE VIEW qdfTown AS SELECT * FROM tblMain WHERE City = 'Ржев'"_s);
    Open(u"qdfTown"_s);
    Press(u"Add"_s);
    GridControl& rows = grid.MainGrid();
    EXPECT_TRUE(rows.EditActive());
    EXPECT_EQ(rows.Columns(rows.Col()).DataField(), u"Born");
    rows.SetEditText(u"01.02.2003"_s);
    EXPECT_TRUE(grid.CommitPending());
    EXPECT_EQ(Value(u"SELECT City FROM tblMain WHERE ID = 4"_s), u"Ржев"_s)
        << "or it would not show in this view";

    grid.GoToRecord(u"1"_s);
    rows.SetCol(rows.FindColumn(u"ID"_s)->ColIndex());
    Press(u"Edit"_s);
    EXPECT_EQ(rows.Columns(rows.Col()).DataField(), u"Born") << "keys aren't typed";
    EXPECT_TRUE(rows.EditActive());
}

namespace {

struct Forms {
    Forms() {
        InstallGridWindows({{u"Add"_s, [this](const GridWindowCall&) { opened += u"Add"_s; }},
                            {u"Edit"_s, [this](const GridWindowCall&) { opened += u"Edit"_s; }}});
    }
    ~Forms() { InstallGridWindows({}); }
    QStringList opened;
};

}  // namespace

TEST_F(Records, AreEditedInAFormWhereTheGridCannot) {
    db.Con().Execute(
        u"CREATE VIEW qdfPaid AS SELECT tblMain.*, V.SumCalc FROM tblMain LEFT JOIN (SELECT "
        "MainID, SUM(Price) AS SumCalc FROM tblVisits GROUP BY MainID) AS V ON V.MainID = "
        "tblMain.ID"_s);
    Open(u"qdfPaid"_s);
    ASSERT_FALSE(grid.RecordsetUpdatable());
    Press(u"Edit"_s);
    EXPECT_EQ(told.boxes.size(), 1) << "there is no form";
    {
        Forms forms;
        told.answer = false;
        Press(u"Edit"_s);
        EXPECT_EQ(forms.opened, QStringList());
        told.answer = true;
        Press(u"Edit"_s);
        Press(u"Add"_s);
        EXPECT_EQ(forms.opened, QStringList({u"Edit"_s, u"Add"_s}));
        EXPECT_EQ(told.questions.size(), 2);
    }
    db.StoreSetting(u"tblMain.EditInForm"_s, u"1"_s);
    Open(u"tblMain"_s);
    EXPECT_FALSE(grid.MainToolbar().findChild<QAction*>(u"Add"_s)->isVisible());
}

TEST_F(Records, AreDuplicatedWithChosenRows) {
    db.Con().Execute(u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s);
    Open(u"qdfMain"_s);
    DuplicateRow(grid, 2);
    EXPECT_EQ(Left(), u"1 2 3 4 5|1 2 3 4 5 6 7|11 12 22");
    EXPECT_EQ(Value(u"SELECT SUM(Price) FROM tblVisits WHERE MainID = 5"_s), 40);
    EXPECT_EQ(Current(u"ID"_s) + Current(u"City"_s) + Current(u"Name"_s), u"5Ржев")
        << "no two have the same name";
    Mark({1, 2});
    EXPECT_EQ(BuildDuplicateConfirmation(grid.MainGrid()),
              u"Дублировать текущую запись (ID=5) из таблицы \"qdfMain\" (qdfMain)?\n\nРжев");

    db.StoreSetting(u"qdfMain.Name.Required"_s, u"1"_s);
    grid.OpenGrid();
    DuplicateRow(grid);
    EXPECT_EQ(grid.RecordCount(), 5);
    EXPECT_TRUE(told.boxes.value(0).contains(u"\"Name\""));
}
