#include "record/find/frmfind.h"

#include "grid/editing/records.h"
#include "ui/controls/combobox.h"
#include "ui/controls/lists.h"
#include "ui/windows/loadedwindows.h"

#include <QCheckBox>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

using Direction = TextSearch::Direction;

struct Finding : Records {
    Finding() { InstallGridWindows({{u"Find"_s, frmFind::FormOpen}}); }
    ~Finding() override {
        CloseFormByName(u"frmFind"_s);
        InstallGridWindows({});
    }

    /// Returns the keys of the rows that the bookmarks name: "1 3".
    QString Keys(const QVariantList& bookmarks) const {
        const auto rows = grid.MainRecordset()->Clone();
        QStringList keys;
        for (const QVariant& bookmark : bookmarks) {
            rows->SetBookmark(bookmark);
            keys += bookmark.isNull() ? u"none"_s : rows->Fields(u"ID"_s).Value().toString();
        }
        return keys.join(u' ');
    }
    template <class Control>
    static Control& Part(const QString& name) {
        return *FindWindow(u"frmFind"_s)->findChild<Control*>(name);
    }
};

}  // namespace

TEST_F(Finding, TheDatabaseDropsNoRowThatMatches) {
    db.Con().Execute(
        u"INSERT INTO tblMain (Name, Born, Paid) VALUES ('д''Арк [5%_*]', #1980-03-05#, -1)"_s);
    Open(u"qdfMain"_s);
    const QString name = u"Name"_s;
    const std::pair<TextSearch, QStringView> cases[] = {
        {{name, u"А"_s}, u"1 2 4"},
        {{.field = name, .text = u"А"_s, .matchCase = true}, u"2 4"},
        {{.field = name, .text = u"анна"_s, .wholeField = true}, u"2"},
        {{.field = name, .text = u"анн"_s, .wholeField = true}, u""},
        {{name, u"'Арк [5%_*"_s}, u"4"},
        {{.field = name, .text = u"[!в]??а"_s, .wholeField = true, .useMask = true}, u"2"},
        {{.field = name, .text = u"[[]#"_s, .useMask = true}, u"4"},
        {{name, u"вёр"_s}, u"1"},
        {{u"Born"_s, u"05.03.19"_s}, u"4"},
        {{u"NameCalc"_s, u"4"_s}, u"1 2"},
        {{u"Paid"_s, u"Да"_s}, u"4"},
        {{u"Paid"_s, u"НЕТ"_s}, u"1 2 3"},
        {{u"Paid"_s, u"может"_s}, u""},
    };
    for (const auto& [search, keys] : cases)
        EXPECT_EQ(Keys(search.FindAll(*grid.MainRecordset(), 10)), keys) << qPrintable(search.text);
}

TEST_F(Finding, GoesFromTheCurrentRowInTheOrderOnScreen) {
    Open(u"qdfMain"_s);
    grid.DoSort(grid.MainGrid(), u"Name"_s);
    // Анна (2) of another town, then Борис (3) and Вера (1).
    const std::tuple<QString, Direction, QStringView> cases[] = {
        {u"2"_s, Direction::Down, u"3"},    {u"3"_s, Direction::Down, u"1"},
        {u"1"_s, Direction::Down, u"none"}, {u"1"_s, Direction::All, u"3"},
        {u"1"_s, Direction::Up, u"3"},      {u"3"_s, Direction::Up, u"none"},
    };
    for (const auto& [from, direction, found] : cases) {
        grid.GoToRecord(from);
        const TextSearch search{.field = u"City"_s, .text = u"ржев"_s, .direction = direction};
        EXPECT_EQ(Keys({search.FindNext(*grid.MainRecordset())}), found);
    }
}

TEST_F(Finding, ShowsNothingThatTheRulesHide) {
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions(
        {.fields = {{u"tblMain"_s, u"Born"_s, Permission::Hidden}},
         .records = {{u"tblMain"_s, u"Name"_s, u"="_s, u"Вера"_s, Permission::Hidden}}});
    Open(u"qdfMain"_s);
    user.Click(CellOf(grid.MainGrid(), 0, u"City"_s));
    user.Press(Qt::Key_F, Qt::ControlModifier);
    ASSERT_TRUE(IsFormLoaded(u"frmFind"_s));
    EXPECT_EQ(FindListItem(Part<ComboBox>(u"cboField"_s), u"Born"_s), -1);

    Part<QCheckBox>(u"chkResultsInList"_s).setChecked(true);
    user.Type(u"ржев\n"_s);
    const GridControl& results = Part<GridControl>(u"grdResults"_s);
    ASSERT_TRUE(results.DataSource());
    EXPECT_EQ(results.DataSource()->RecordCount(), 1);
    EXPECT_FALSE(results.FindColumn(u"Born"_s));
    user.Click(Part<QPushButton>(u"cmdGoTo"_s));
    EXPECT_EQ(Current(u"Name"_s), u"Борис");

    grid.CloseGrid();
    user.Click(Part<QPushButton>(u"cmdFindNext"_s));
    EXPECT_FALSE(IsFormLoaded(u"frmFind"_s));
}

TEST_F(Finding, ListsNoConfidentialColumnUnderAnyName) {
    Set(u"tblMain.City.Confidential"_s, u"1"_s);
    db.Con().Execute(u"DROP VIEW qdfMain"_s);
    db.Con().Execute(u"CREATE VIEW qdfMain AS SELECT tblMain.*, City AS Town FROM tblMain"_s);
    Open(u"qdfMain"_s);
    user.Click(CellOf(grid.MainGrid(), 0, u"Name"_s));
    user.Press(Qt::Key_F, Qt::ControlModifier);
    user.Click(Part<QCheckBox>(u"chkResultsInList"_s));
    user.Click(Part<ComboBox>(u"cboFindWhat"_s));
    user.Type(u"Вера\n"_s);
    const GridControl& results = Part<GridControl>(u"grdResults"_s);
    ASSERT_TRUE(results.FindColumn(u"Name"_s));
    EXPECT_EQ(results.FindColumn(u"Name"_s)->Text(), u"Вера");
    for (const QString& field : {u"City"_s, u"Town"_s})
        EXPECT_FALSE(results.FindColumn(field)) << field.toStdString();
}

// Otherwise the text would go into the current cell of the table.
TEST_F(Finding, GetsTheTextThatWasTypedBeforeItsWindowWasThere) {
    Open(u"qdfMain"_s);
    user.Click(CellOf(grid.MainGrid(), 0, u"City"_s));
    RunProgram({
        [&] {
            User::Types(grid, Qt::Key_F, Qt::ControlModifier);
            for (const Qt::Key key : {Qt::Key_7, Qt::Key_8, Qt::Key_9})
                User::Types(grid, key);
        },
        [&] { EXPECT_EQ(Part<ComboBox>(u"cboFindWhat"_s).Text(), u"789"); },
    });
    EXPECT_FALSE(grid.HasPendingEdit());
}

TEST_F(Finding, SearchesTheSubTableThatHasTheFocus) {
    Open(u"qdfMain"_s);
    grid.RquerySub();
    const GridControl& visits = *grid.GetCurrentSubGrid();
    user.Click(CellOf(visits, 0, u"Price"_s));
    user.Press(Qt::Key_F, Qt::ControlModifier);
    user.Type(u"10\n"_s);
    EXPECT_EQ(visits.FindColumn(u"ID"_s)->Text(), u"2");
}
