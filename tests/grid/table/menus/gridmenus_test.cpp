#include "grid/table/menus/gridmenus.h"

#include "grid/editing/records.h"
#include "grid/filters/filterbar.h"
#include "grid/gridwindow.h"
#include "grid/table/subtables/subtablespane.h"
#include "grid/toolbar/gridtoolbar.h"

#include <QApplication>
#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

/// Returns the ids with "|" for a separator, and a disabled item in brackets.
QString Ids(const PopupMenu& menu) {
    QStringList ids;
    for (const PopupItem& item : menu.Items())
        ids += item.id.isEmpty() ? u"|"_s : item.enabled ? item.id : u'(' + item.id + u')';
    return ids.join(u' ');
}

/// Closes the menu on screen and returns the id of its first item, or an empty text without one.
QString TakeShownMenu() {
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    if (!menu)
        return {};
    const QString id = menu->actions().first()->objectName();
    menu->close();
    return id;
}

struct GridMenus : Records {
    ~GridMenus() override { InstallGridWindows({}); }

    void InstallWindows() {
        QList<GridWindow> windows;
        for (const QString& key :
             u"FieldAdd FieldDelete FieldProp SetFields TableProp"_s.split(u' '))
            windows +=
                {key, [this, key](const GridWindowCall& call) {
                     opened = QStringList{key, call.field, call.linkTable, call.page}.join(u'|');
                 }};
        InstallGridWindows(windows);
    }
    PopupMenu HeadingMenu(const QString& field) {
        return MakeHeadingMenu(grid, *Rows().FindColumn(field));
    }
    PopupMenu CellMenu(const QString& field) {
        Rows().SetCol(Rows().FindColumn(field)->ColIndex());
        return MakeRecordMenu(grid, Rows());
    }
    GridControl& Rows() const { return grid.MainGrid(); }

    QString opened;
};

}  // namespace

TEST_F(GridMenus, OpenForTheClickedPlaceAndNotOverUnsavedChanges) {
    Open(u"qdfMain"_s);
    user.RightClick(HeadingOf(Rows(), u"Name"_s));
    EXPECT_EQ(TakeShownMenu(), u"Column.ID");
    user.RightClick(CellOf(Rows(), 1, u"Name"_s));
    EXPECT_EQ(TakeShownMenu(), u"Add");
    EXPECT_EQ(Current(u"ID"_s), u"2");
    user.RightClick(SelectorOf(Rows(), 0));
    EXPECT_EQ(TakeShownMenu(), u"Add");
    EXPECT_EQ(Current(u"ID"_s), u"1");
    user.RightClick(CellOf(*grid.GetCurrentSubGrid(), 1, u"Price"_s));
    EXPECT_EQ(TakeShownMenu(), u"Add");

    user.Click(CellOf(Rows(), 2, u"Name"_s));
    user.Keys(u"'Глеб' Tab"_s);
    user.RightClick(CellOf(Rows(), 2, u"Name"_s));
    EXPECT_EQ(TakeShownMenu(), u"");
}

TEST_F(GridMenus, HiddenColumnsStayHiddenButTheLastOneStays) {
    Open(u"tblVisits"_s);
    for (const QString& field : {u"ID"_s, u"MainID"_s, u"Notes"_s})
        EXPECT_TRUE(HeadingMenu(u"Price"_s).Run(u"Column."_s + field));
    EXPECT_FALSE(HeadingMenu(u"Price"_s).Run(u"Column.Price"_s));
    EXPECT_EQ(Rows().Columns(Rows().Col()).DataField(), u"Price");
    EXPECT_EQ(Stored(u"%1.tblVisits.GridColVisible"_s.arg(db.UserID())),
              u"ID=0 MainID=0 Price=1 Notes=0");

    Set(u"%1.tblVisits.ShowFieldsInContextMenu"_s.arg(db.UserID()), u"0"_s);
    EXPECT_FALSE(HeadingMenu(u"Price"_s).Find(u"Column.ID"_s));
}

TEST_F(GridMenus, HeadingItemsFollowTheRoleAndTheInstalledWindows) {
    const auto commands = [&](const QString& field) {
        return Ids(HeadingMenu(field)).section(u" | "_s, 1);
    };
    Open(u"tblMain"_s);
    EXPECT_EQ(commands(u"Name"_s), u"LoadFieldsConfig SaveFieldsConfig");
    InstallWindows();
    EXPECT_EQ(commands(u"ID"_s),
              u"SetFields LoadFieldsConfig SaveFieldsConfig | FieldAdd "
              u"(FieldDelete) FieldProp | TableProp");
    grid.CloseGrid();
    db.SetUser({.id = 1, .role = CDb::guestRole.toString()});
    Open(u"tblMain"_s);
    EXPECT_EQ(commands(u"Paid"_s),
              u"(TickAll) (UntickAll) | (SetFields) (LoadFieldsConfig) (SaveFieldsConfig) | "
              u"(FieldAdd) (FieldDelete) FieldProp | (TableProp)");
    EXPECT_FALSE(HeadingMenu(u"Paid"_s).Run(u"Column.Name"_s));
    EXPECT_EQ(Ids(CellMenu(u"Name"_s)),
              u"(Add) (Edit) (Delete) (Clear) (Duplicate) "
              u"(DuplicateManyTimes) | CopyRecord (PasteRecord) | FilterByText");
}

TEST_F(GridMenus, FieldsOfALinkGoToTheLinkTable) {
    InstallWindows();
    Open(u"qdfMain"_s);
    grid.SubTablesBelow().Select(u"tblDrugs"_s);
    const auto run = [&](const QString& field, const QString& id) {
        EXPECT_TRUE(MakeHeadingMenu(grid, *grid.GetCurrentSubGrid()->FindColumn(field)).Run(id));
        return opened;
    };
    EXPECT_EQ(run(u"Drug"_s, u"FieldAdd"_s), u"FieldAdd||tblMain_tblDrugs|");
    EXPECT_EQ(run(u"Drug"_s, u"FieldProp"_s), u"FieldProp|Drug||");
    EXPECT_EQ(run(u"BoundID"_s, u"FieldProp"_s), u"FieldProp|BoundID|tblMain_tblDrugs|");
    EXPECT_TRUE(MakeSubTablesMenu(grid).Run(u"SubTables"_s));
    EXPECT_EQ(opened, u"TableProp|||grdSubTables");
}

TEST_F(GridMenus, FileItemsFollowWhatTheCellNames) {
    const struct {
        QString text;
        QString items;
    } cases[] = {
        {path, u"OpenFile CopyFile MoveFile DeleteFile OpenFolder | "_s},
        {path + u"x"_s, u"(OpenFile) (CopyFile) (MoveFile) (DeleteFile) (OpenFolder) | "_s},
        {folder.path(), u"CopyFolder DeleteFolder OpenFolder | "_s},
        {u"D:\\Снимки\\"_s, u"CopyFolder DeleteFolder OpenFolder | "_s},
        {u"scan.jpg"_s, {}},
    };
    db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Scan TEXT(255)"_s);
    Open(u"tblMain"_s);
    for (const auto& each : cases) {
        db.Con().Execute(u"UPDATE tblMain SET Scan = '%1'"_s.arg(each.text));
        grid.Refresh();
        EXPECT_EQ(Ids(CellMenu(u"Scan"_s)).section(u" | "_s, 2), each.items + u"FilterByText"_s);
    }
}

TEST_F(GridMenus, FilterByACellAndSwitchTheFilterOff) {
    EXPECT_TRUE(SaveToolbarString(db.UserID(), u"tblMain"_s,
                                  u"Refresh||||1|1|||~FiltersUncheck||||0|1|||"_s, 0));
    Open(u"tblMain"_s);
    EXPECT_TRUE(CellMenu(u"City"_s).Run(u"FilterByText"_s));
    EXPECT_EQ(grid.RecordCount(), 2);
    EXPECT_TRUE(grid.FilterBarVisible());

    const PopupMenu menu = MakeFilterBarMenu(grid);
    EXPECT_FALSE(menu.Find(u"Column.ID"_s));
    EXPECT_TRUE(menu.Run(u"Column.Conj"_s));
    EXPECT_TRUE(menu.Run(u"FiltersUncheck"_s));
    EXPECT_EQ(grid.ActiveFilters(), 0);
    grid.CloseGrid();
    Open(u"tblMain"_s);
    EXPECT_TRUE(grid.Filters().Grid().FindColumn(u"Conj"_s)->Visible());
}

TEST_F(GridMenus, AnotherNameOfACommandKeepsItsLock) {
    const QString toolbar = u"Refresh||||1|1|||~DeleteAllRecords||Всё||1|1|||"_s;
    const auto isOffered = [&] {
        Open(u"tblMain"_s);
        const auto* button = grid.findChild<QAction*>(u"DeleteAllRecords"_s);
        const bool offered = button && button->isVisible() && button->isEnabled();
        grid.CloseGrid();
        return offered;
    };
    EXPECT_TRUE(SaveToolbarString(db.UserID(), u"tblMain"_s, toolbar, 0));
    EXPECT_TRUE(SaveToolbarString(7, u"tblMain"_s, toolbar, 0));
    EXPECT_TRUE(isOffered());
    db.SetUser({.id = 7, .role = CDb::guestRole.toString()});
    EXPECT_FALSE(isOffered());
}
