/*
 * Runs the built-in commands by name against a test database and checks the questions, boxes and
 * grids they leave behind. The fixture installs a host that answers list choices with a preset
 * item, then the command table, which its destructor empties again. A test stores its rows with
 * plain SQL, calls RefreshTabs so that the grids read them, runs a command and reads the outcome
 * from `told`.
 */
#include "app/builtincommands.h"

#include "app/tabs.h"
#include "db/tables/tables.h"
#include "grid/table/mygrid.h"
#include "shell.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/loadedwindows.h"

using namespace Qt::StringLiterals;

namespace {

// Answers a list choice at once with `chosenItem`, so a test sets that before it runs a command
// that lets the user choose.
struct ChoosingHost : ProgramHost {
    QString ChooseFromList(const ListChoice&) override { return chosenItem; }

    QString chosenItem;
};

struct BuiltIn : Shell {
    BuiltIn() {
        Host::Install(&choosing);
        InstallCommands(BuiltInCommands());
    }
    ~BuiltIn() override { InstallCommands({}); }

    ChoosingHost choosing;
};

}  // namespace

// Of the three equal rows one is kept, record 1 stays because a visit refers to it, and one is
// deleted. The row of the next day is no double, so 4 - 1 = 3 rows remain.
TEST_F(BuiltIn, DeleteDoublesOfTheTableOnScreenThatNobodyNeeds) {
    for (const QString& values : {u"#2001-02-03#, 'Анна'"_s, u"#2001-02-03#, 'Анна'"_s,
                                  u"#2001-02-03#, 'Анна'"_s, u"#2001-02-04#, 'Анна'"_s})
        db.Con().Execute(u"INSERT INTO tblMain (Born, Name) VALUES (%1)"_s.arg(values));
    db.Con().Execute(u"INSERT INTO tblVisits (MainID) VALUES (1)"_s);
    RefreshTabs();
    told.answer = true;
    // The second run still finds two equal rows, but one of them is referred to. It deletes
    // nothing and asks nothing, hence one question and two boxes.
    for (int i = 0; i < 2; ++i)
        RunCommand(u"DeDuplicate"_s, {.caption = u"Удалить дубли..."_s});
    ASSERT_EQ(told.questions.size(), 1);
    EXPECT_TRUE(told.questions[0].contains(u"Будет удалено записей: 1\n"_s));
    const QString named = u"\nОсталось дублей, на которые ссылаются другие записи: 1"_s;
    EXPECT_EQ(told.boxes, QStringList({u"Было удалено из базы записей: 1"_s + named,
                                       u"Удалять нечего."_s + named}));
    EXPECT_EQ(GetTabGrid(0)->RecordCount(), 3);
}

// The visit is stored while the question is open, when the command has already counted a row to
// delete. The box can only name one referenced double if the references are looked up again after
// the answer.
TEST_F(BuiltIn, KeepADoubleThatGetsAVisitDuringTheQuestion) {
    struct : MessageLog {
        bool AskYesNo(const QString& question, const QString& title) override {
            CDb::Instance().Con().Execute(u"INSERT INTO tblVisits (MainID) VALUES (1)"_s);
            return MessageLog::AskYesNo(question, title);
        }
    } busy;
    for (int i = 0; i < 2; ++i)
        db.Con().Execute(u"INSERT INTO tblMain (Born, Name) VALUES (#2001-02-03#, 'Анна')"_s);
    RefreshTabs();
    busy.answer = true;
    Messages::Install(&busy);
    RunCommand(u"DeDuplicate"_s, {.caption = u"Удалить дубли..."_s});
    // `busy` dies with this test, so the fixture's log has to be back in place before that.
    Messages::Install(&told);
    EXPECT_EQ(
        busy.boxes,
        QStringList(u"Удалять нечего.\nОсталось дублей, на которые ссылаются другие записи: 1"_s));
    EXPECT_EQ(GetTabGrid(0)->RecordCount(), 2);
}

TEST_F(BuiltIn, LookForNoDoublesByWhatIsWorkedOut) {
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    RefreshTabs();
    GetTabGrid(0)->MainGrid().FindColumn(u"NameCalc"_s)->SetOrder(1);
    RunCommand(u"DeDuplicate"_s, {.caption = u"Удалить дубли..."_s});
    ASSERT_EQ(told.boxes.size(), 1);
    EXPECT_TRUE(told.boxes[0].contains(u"поля \"NameCalc\" вычисляются"_s))
        << told.boxes[0].toStdString();
    EXPECT_EQ(told.errors, QStringList());
}

// Without a parameter the command leaves the tab's grid current. With one, each call adds a window
// even for the same table: two loaded windows after the first call, counting the main one, and
// three after the second.
TEST_F(BuiltIn, OpenATableInAWindowOfItsOwn) {
    RefreshTabs();
    RunCommand(u"OpenTable"_s);
    EXPECT_EQ(GetCurrentGrid(), GetTabGrid(0));
    for (int windows = 1; windows <= 2; ++windows) {
        RunCommand(u"OpenTable"_s, {.parameter = u"tblUsers"_s});
        EXPECT_EQ(GetCurrentGrid()->DbTable(), u"tblUsers");
        EXPECT_EQ(LoadedWindows().size(), windows + 1);
    }
    UnloadTableWindows();
    EXPECT_EQ(GetCurrentGrid(), GetTabGrid(0));
}

TEST_F(BuiltIn, DeleteATableButLeaveTheOtherSubTablesOnScreen) {
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    db.Con().Execute(u"CREATE TABLE tblNotes (MainID INTEGER)"_s);
    Set(u"qdfMain.SubTables"_s,
        u"tblNotes|Один-ко-многим|MainID|=|ID\rtblVisits|Один-ко-многим|MainID|=|ID"_s);
    RefreshTabs();
    RunCommand(u"OpenTable"_s, {.parameter = u"qdfMain"_s});
    choosing.chosenItem = u"tblNotes"_s;
    told.answer = true;
    RunCommand(u"DeleteTable"_s);
    EXPECT_FALSE(TableExists(u"tblNotes"_s));
    // The table was on screen twice, in the tab and in its own window. Both grids must drop
    // tblNotes and keep tblVisits.
    for (const MyGrid* grid : {GetTabGrid(0), GetCurrentGrid()}) {
        ASSERT_EQ(grid->SubGrids().size(), 1);
        EXPECT_EQ(grid->SubGrids()[0]->Table().name, u"tblVisits");
    }
}
