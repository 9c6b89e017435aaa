#include "grid/table/commands/gridcommands.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "grid/gridhost.h"
#include "grid/gridwindow.h"
#include "grid/table/mygrid.h"
#include "grid/toolbar/gridtoolbar.h"
#include "ui/grid/gridcontrol.h"

#include <QAction>
#include <QKeyEvent>

using namespace Qt::StringLiterals;

namespace {

struct CommandLog : GridHost {
    CommandLog() {
        Install(this);
        InstallGridWindows({{u"Find"_s, [this](const GridWindowCall&) { run += u"Find"_s; }}});
    }
    ~CommandLog() override { InstallGridWindows({}); }

    bool CanRunCommand(const QString& name) const override { return name != u"ShowTooth"; }
    void RunCommand(const QString& name, const QString& parameter, MyGrid&) override {
        run += name + u' ' + parameter;
    }
    QList<TabGrid> TabGrids() const override { return {}; }
    bool SelectTab(const MyGrid&) override { return false; }

    QStringList run;
};

struct Commands : Practice {
    Commands() {
        db.SetNoUser();
        db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
        db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Вера')"_s);
    }

    void Open(const QString& userButtons = {}, const QString& table = u"tblMain"_s) {
        const QString text =
            userButtons.isEmpty() ? QString() : u"Find||Найти||1|1|||~"_s + userButtons;
        EXPECT_TRUE(SaveToolbarString(db.UserID(), u"tblMain"_s, text, 0));
        grid = std::make_unique<MyGrid>();
        grid->SetDbTable(table);
        grid->resize(600, 300);
        grid->show();
        grid->OpenGrid();
    }
    QAction& Button(const QString& key) { return *grid->MainToolbar().findChild<QAction*>(key); }
    /// What ran meanwhile.
    QString Press(int key, Qt::KeyboardModifiers modifiers = {}) {
        host.run.clear();
        RunGridKey(*grid, QKeyEvent(QEvent::KeyPress, key, modifiers));
        return host.run.join(u", "_s);
    }
    /// A name that is taken already.
    void TypeWhatIsRefused() {
        db.Con().Execute(u"CREATE UNIQUE INDEX Name ON tblMain (Name)"_s);
        GridControl& rows = grid->MainGrid();
        rows.SetAllowUpdate(true);
        rows.SetCol(rows.FindColumn(u"Name"_s)->ColIndex());
        rows.SetEditActive(true);
        rows.SetEditText(u"Вера"_s);
        rows.SetEditActive(false);
    }

    MessageLog told;
    CommandLog host;
    std::unique_ptr<MyGrid> grid;
};

}  // namespace

TEST_F(Commands, StopWhileARowCantBeWritten) {
    Open(u"UDB1||Весы||1|1|OpenFile|scales.sh|F9"_s);
    TypeWhatIsRefused();
    for (const QString& key : {u"Find"_s, u"UDB1"_s, u"MoveLast"_s, u"ShowTree"_s})
        Button(key).trigger();
    EXPECT_EQ(host.run, QStringList());
    EXPECT_EQ(grid->AbsolutePozition(), 1);
    EXPECT_FALSE(grid->TreeVisible());
    EXPECT_FALSE(Button(u"ShowTree"_s).isChecked());
    EXPECT_TRUE(grid->HasPendingEdit());

    Button(u"Delete"_s).trigger();
    EXPECT_EQ(told.questions.size(), 1);
    EXPECT_TRUE(grid->HasPendingEdit()) << "the answer was no";
    grid->MainGrid().DiscardRow();
}

TEST_F(Commands, RunOnceFromClickAndKey) {
    const QStringList buttons{
        u"UDB1||Весы||1|1|OpenFile|scales.sh|Ctrl+Shift+D"_s,
        u"UDB2||Новая||1|1|||F8"_s,
        u"UDB3||Зубы||1|1|ShowTooth||F9"_s,
        u"UDB4||Серая||1|0|OpenFile|4|F9"_s,
        u"UDB5||Скрытая||0|1|OpenFile|5|F9"_s,
        u"UDB6||О программе||1|1|About||F9"_s,
        u"UDB7||Вторая||1|1|About|7|F9"_s,
        u"UDB8||Поиск||1|1|About|8|Ctrl+F"_s,
        u"ShowTree||Дерево||1|1|||F7"_s,
    };
    Open(buttons.join(u'~'));
    Button(u"UDB1"_s).trigger();
    EXPECT_EQ(host.run, QStringList(u"OpenFile scales.sh"_s));

    EXPECT_EQ(Press(Qt::Key_D, Qt::ControlModifier | Qt::ShiftModifier), u"OpenFile scales.sh");
    EXPECT_EQ(Press(Qt::Key_D, Qt::ControlModifier), u"");
    EXPECT_EQ(Press(Qt::Key_F9), u"About ") << "the first that is shown and enabled";
    EXPECT_EQ(Press(Qt::Key_F, Qt::ControlModifier), u"Find");

    Press(Qt::Key_F7);
    EXPECT_TRUE(grid->TreeVisible());
    Press(Qt::Key_F7);
    EXPECT_FALSE(grid->TreeVisible());

    Press(Qt::Key_F8);
    EXPECT_EQ(told.boxes.size(), 1) << "it has no command yet";
}

TEST_F(Commands, KeepTheUserAtHisRecordWhenItIsReadAgain) {
    Open();
    Button(u"MoveLast"_s).trigger();
    db.Con().Execute(u"DELETE FROM tblMain WHERE Name = 'Анна'"_s);
    Press(Qt::Key_F5);
    EXPECT_EQ(grid->MainGrid().FindColumn(u"Name"_s)->Text(), u"Вера");
    EXPECT_EQ(grid->AbsolutePozition(), 1);
}

TEST_F(Commands, KeepTheColumnsThatTheUserScrolledTo) {
    Open();
    GridControl& rows = grid->MainGrid();
    for (GridColumn* column : rows.ColumnsInOrder())
        column->SetWidth(6000);
    QCoreApplication::processEvents();
    const int city = rows.FindColumn(u"City"_s)->ColIndex();
    rows.SetLeftCol(city);
    ASSERT_EQ(rows.LeftCol(), city);
    Press(Qt::Key_F5);
    EXPECT_EQ(rows.LeftCol(), city);
}

TEST_F(Commands, ShowNoSqlToWhomItHidesSomething) {
    const PermissionRules byField{.fields = {{u"tblMain"_s, u"City"_s, Permission::Hidden}}};
    const PermissionRules byRecord{
        .records = {{u"tblMain"_s, u"Name"_s, u"="_s, u"Анна"_s, Permission::Hidden}}};
    const struct {
        QStringView role;
        PermissionRules rules;
        bool open;
    } cases[] = {{CDb::administratorRole, {}, true},
                 {CDb::userRole, {}, true},
                 {CDb::userRole, byField, false},
                 {CDb::userRole, byRecord, false}};
    for (const auto& [role, rules, open] : cases) {
        db.SetUser({.id = 7, .role = role.toString()});
        db.SetPermissions(rules);
        // With a toolbar of his own the role closes nothing.
        Open(u"ShowSQL||SQL||1|1|||"_s);
        EXPECT_EQ(Button(u"ShowSQL"_s).isVisible(), open);
        Press(Qt::Key_F11);
        PressToolbarButton(*grid, u"ShowSQL"_s);
        EXPECT_EQ(grid->FilterBarVisible(), open);
    }
    db.SetPermissions({});

    Open();
    Press(Qt::Key_F11);
    EXPECT_FALSE(grid->FilterBarVisible()) << "an ordinary user may not";
}

// Otherwise a tree that the administrator shows to all could never be hidden.
TEST_F(Commands, HideTheTreeForGood) {
    EXPECT_TRUE(db.UpdateDbSetting(u"2.tblMain.TreeVisible"_s, u"1"_s));
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    Open();
    ASSERT_TRUE(grid->TreeVisible());
    Button(u"ShowTree"_s).trigger();
    EXPECT_FALSE(grid->TreeVisible());
    Open();
    EXPECT_FALSE(grid->TreeVisible());
}

TEST_F(Commands, ShowAPickListsTreeToWhoAskedForIt) {
    EXPECT_TRUE(db.UpdateDbSetting(u"2.tblMain.TreeVisible"_s, u"1"_s));
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    Open();
    grid->SetChooseMode(true);
    grid->OpenGrid();
    EXPECT_FALSE(grid->TreeVisible()) << "the administrator's choice is for tables";
    Button(u"ShowTree"_s).trigger();
    grid->OpenGrid();
    EXPECT_TRUE(grid->TreeVisible());
}

// Its toolbar is built before its rows are read.
TEST_F(Commands, StayClosedToTheRoleWhenATableFails) {
    db.SetUser({.id = 7, .role = CDb::guestRole.toString()});
    db.Con().Execute(u"ALTER TABLE tblMain DROP COLUMN Name"_s);
    Open({}, u"qdfMain"_s);
    EXPECT_TRUE(grid->IsClosed());
    EXPECT_TRUE(Button(u"Refresh"_s).isEnabled());
    EXPECT_FALSE(Button(u"ShowSQL"_s).isEnabled());
}
