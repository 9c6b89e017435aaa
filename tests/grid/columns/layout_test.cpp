/*
 * Checks how a grid's column widths, order, visibility and row height are loaded, changed and
 * stored. Most tests write settings as text, open the grid, alter columns, then close or save it
 * and read the settings again. Keys begin with a user's number, so SignIn decides whose layout is
 * read and written. The tests rest on the difference between what the user chose and what is
 * merely drawn or imposed by a rule: only the choice may be stored. The last ones cover key names,
 * dialogs that use the registry, and the number of queries.
 */
#include "db/practice.h"
#include "grid/columns/columnstate.h"
#include "grid/columns/fieldcolumns.h"
#include "grid/columns/layoutstore.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/appwindow.h"
#include "util/machine/regstore.h"

#include <QFile>
#include <QTableView>

#include <sqlite3.h>

using namespace Qt::StringLiterals;

namespace {

struct Layout : Practice {
    Layout() {
        db.SetNoUser();
        db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Вера', 'Ржев')"_s);
        // The grid needs a real size on screen, since tests compare drawn widths and heights with
        // stored ones.
        grid.resize(900, 300);
        grid.show();
    }
    // Runs before the Practice part is destroyed, so rules set by SignIn do not stay in force
    // after the test.
    ~Layout() override { db.SetPermissions({}); }

    /// All settings as they stand in the table.
    QString Settings() {
        // Sorted by the joined text, so two calls give the same string whenever the settings are
        // the same, whatever order the rows lie in.
        Statement rows(db.Con().File(),
                       "SELECT SettingName || ': ' || SettingValue FROM tblSettings ORDER BY 1");
        QStringList texts;
        while (rows.Step())
            texts += rows.Text(0);
        return texts.join(u'\n');
    }
    // The raw bytes also show a write that stores the same value again, which Settings cannot see.
    QByteArray FileBytes() const {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    GridColumn& Column(const QString& field) const { return *grid.MainGrid().FindColumn(field); }
    // Lists visible fields from left to right, so one comparison checks both visibility and order.
    QString Shown() const {
        QStringList fields;
        for (const GridColumn* column : grid.MainGrid().ColumnsInOrder())
            if (column->Visible())
                fields += column->DataField();
        return fields.join(u' ');
    }
    // Rules default to none, so signing in without them also lifts the rules of an earlier
    // sign-in.
    void SignIn(int id, QStringView role, const PermissionRules& rules = {}) {
        db.SetUser({.id = id, .name = u"Ольга"_s, .role = role.toString()});
        db.SetPermissions(rules);
    }
    MyGrid grid;
};

/// A text at the right edge is drawn wider than it is stored.
const QString textLast = u"ID=1 Born=2 Name=3 Paid=4 NameCalc=5 City=6"_s;

// A case names only the texts it needs; the others are passed to Set as empty strings.
struct Texts {
    QString widths = {};
    QString order = {};
    QString visible = {};
    QString fontSize = {};
};

}  // namespace

TEST_F(Layout, OfAnUntouchedGridStaysByteForByte) {
    // The cases are no layout at all, the named form, a layout with a large font, and bare numbers
    // for only some of the columns. None may be rewritten into another form. Widths such as 901
    // are no multiple of 15, the units in a pixel, so a trip through pixels would return 900 and
    // be noticed.
    for (const Texts& texts : {
             Texts{},
             Texts{u"ID=430 Born=1200 Name=3000 City=901 Paid=700 NameCalc=800"_s,
                   u"City=1 ID=2 Born=3 Name=4 Paid=5 NameCalc=6"_s,
                   u"ID=0 Born=1 Name=1 City=1 Paid=1 NameCalc=1"_s},
             Texts{.order = textLast, .fontSize = u"20"_s},
             Texts{u"430 1200 3001"_s, u"2 0 1 3 4 5"_s, u"0 1 1 1 1 1"_s},
         }) {
        Set(u"1.qdfMain.GridColWidth"_s, texts.widths);
        Set(u"1.qdfMain.GridColOrder"_s, texts.order);
        Set(u"1.qdfMain.GridColVisible"_s, texts.visible);
        Set(u"qdfMain.FontSize"_s, texts.fontSize);
        const QString before = Settings();
        const QByteArray file = FileBytes();
        // The bytes are compared before closing, but always with those from before the loop. The
        // second and third pass therefore also prove that the closing before them wrote nothing.
        for (int i = 0; i < 3; ++i) {
            grid.OpenGrid();
            EXPECT_EQ(grid.MainGrid().RowHeight(), 225);
            EXPECT_TRUE(FileBytes() == file) << "opening writes nothing";
            grid.CloseGrid();
            EXPECT_EQ(Settings(), before);
        }
    }
}

TEST_F(Layout, StoresWhatWasChosenNotWhatIsDrawn) {
    grid.resize(1500, 300);
    Set(u"1.qdfMain.GridColOrder"_s, textLast);
    Set(u"1.qdfMain.GridColWidth"_s, u"ID=430 City=901"_s);
    Set(u"qdfMain.FontSize"_s, u"20"_s);
    grid.OpenGrid();
    const auto* view = grid.MainGrid().findChild<QTableView*>();
    // Both assertions make sure that the drawn sizes really differ from the stored ones: the row
    // is taller than 15 pixels because of the font, and City, last in order, is wider than 61.
    // Otherwise the checks below would prove nothing.
    ASSERT_GT(view->rowHeight(0), 225 / 15);
    ASSERT_GT(view->columnWidth(Column(u"City"_s).ColIndex()), 901 / 15 + 1);
    Column(u"Name"_s).SetWidth(3000);
    grid.CloseGrid();
    // One changed width stores all of them. City keeps 901 despite its drawn width, columns
    // without a stored width get 2080, and the text follows the fields, not the displayed order.
    EXPECT_EQ(Stored(u"1.qdfMain.GridColWidth"_s),
              u"ID=430 Born=2080 Name=3000 City=901 Paid=2080 NameCalc=2080");
    // The rows are drawn taller, but nobody chose a height, so none is stored.
    EXPECT_EQ(Stored(u"1.qdfMain.GridRowHeight"_s), QString());
}

TEST_F(Layout, ANewColumnShowsItsWholeCaption) {
    db.StoreFieldCaption(u"tblMain"_s, u"Paid"_s, QString(60, u'Щ'));
    Set(u"1.qdfMain.GridColWidth"_s, u"City=901"_s);
    grid.OpenGrid();
    // At 15 units a pixel this is 4500, or five pixels for each of the 60 letters. Paid is missing
    // from the stored widths and so counts as new.
    EXPECT_GT(Column(u"Paid"_s).Width(), 60 * 5 * 15);
    EXPECT_EQ(Column(u"City"_s).Width(), 901);
}

TEST_F(Layout, ReadsBackWhatItStored) {
    grid.OpenGrid();
    // Makes the same changes each time and returns all settings, so calls with equal arguments
    // must give equal texts.
    const auto store = [this](int width, int height) {
        Column(u"Name"_s).SetWidth(width);
        grid.MainGrid().SetRowHeight(height);
        Column(u"City"_s).SetOrder(0);
        SetColumnVisible(Column(u"Born"_s), false);
        grid.SaveGridSettings();
        return Settings();
    };
    // Rules of the table hide and show columns for some records.
    for (const auto& [field, hidden] : {std::pair(u"Paid"_s, true), std::pair(u"ID"_s, false)}) {
        SetColumnVisible(Column(field), !hidden);
        KeepUsersChoice(Column(field), hidden);
    }
    const QString before = store(3000, 450);
    // Hidden columns keep their place in the order, so ID and Born are counted too.
    EXPECT_EQ(Stored(u"1.qdfMain.GridColOrder"_s), u"City=1 ID=2 Born=3 Name=4 Paid=5 NameCalc=6");
    EXPECT_EQ(Stored(u"1.qdfMain.GridColVisible"_s),
              u"ID=0 Born=0 Name=1 City=1 Paid=1 NameCalc=1");

    grid.OpenGrid();
    EXPECT_EQ(Shown(), u"City Name Paid NameCalc");
    EXPECT_EQ(Column(u"Name"_s).Width(), 3000);
    EXPECT_EQ(grid.MainGrid().RowHeight(), 450);
    EXPECT_NE(store(2000, 225), before);
    // Going back to the usual 225 removes the stored height rather than writing it.
    EXPECT_EQ(Stored(u"1.qdfMain.GridRowHeight"_s), QString()) << "the older height comes back";
    EXPECT_EQ(store(3000, 450), before);

    // With no column visible, saving must leave the stored layout alone; zeros for all of them
    // would open an empty grid next time.
    for (GridColumn* column : grid.MainGrid().ColumnsInOrder())
        column->SetVisible(false);
    grid.SaveGridSettings();
    EXPECT_EQ(Settings(), before) << "a table without columns";
}

TEST_F(Layout, KnowsColumnsByNameWhenFieldsCameAndWent) {
    // The new name begins with that of another column and holds a space, so a careless split or
    // prefix search would mix up City and City name.
    db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN [City name] TEXT(50)"_s);
    grid.SetDbTable(u"tblMain"_s);
    Set(u"1.tblMain.GridColVisible"_s, u"ID=0 Gone=0 City=0 City name=1"_s);
    Set(u"1.tblMain.GridColWidth"_s, u"ID=430 Gone=10 City name=1111 City=2222"_s);
    Set(u"1.tblMain.GridColOrder"_s, u"Gone=1 City name=2 Name=3 City=4 ID=5"_s);
    grid.OpenGrid();
    // Gone has no column and is passed over. Born and Paid are in none of the texts, so they are
    // visible and follow the ordered columns.
    EXPECT_EQ(Shown(), u"City name Name Born Paid");
    EXPECT_EQ(Column(u"City name"_s).Width(), 1111);
    EXPECT_EQ(Column(u"City"_s).Width(), 2222);
}

TEST_F(Layout, IsTheAdministratorsUntilTheUserChangesIt) {
    Set(u"2.qdfMain.GridColWidth"_s, u"Name=3000"_s);
    Set(u"2.qdfMain.GridColMerge"_s, u"City=1 Name=0"_s);
    SignIn(7, CDb::userRole);
    grid.OpenGrid();
    EXPECT_EQ(Column(u"Name"_s).Width(), 3000);
    EXPECT_TRUE(Column(u"City"_s).Merge());
    EXPECT_FALSE(Column(u"Name"_s).Merge());
    grid.CloseGrid();
    // User 7 must see this later change. That works only if closing the untouched grid did not
    // store a copy of the borrowed layout under the user's own number.
    Set(u"2.qdfMain.GridColWidth"_s, u"Name=4000"_s);
    grid.OpenGrid();
    EXPECT_EQ(Column(u"Name"_s).Width(), 4000);

    SignIn(1, CDb::guestRole);
    grid.OpenGrid();
    Column(u"Name"_s).SetWidth(5000);
    Column(u"Name"_s).SetOrder(0);
    SetColumnVisible(Column(u"City"_s), false);
    grid.CloseGrid();
    // A guest's widths are stored, but changes of order and visibility are not.
    EXPECT_TRUE(Stored(u"1.qdfMain.GridColWidth"_s).contains(u"Name=5000"));
    EXPECT_EQ(Stored(u"1.qdfMain.GridColOrder"_s), QString());
    EXPECT_EQ(Stored(u"1.qdfMain.GridColVisible"_s), QString());
}

TEST_F(Layout, NeverShowsWhatIsForbidden) {
    // The rules name the table, while the grid shows the view qdfMain.
    const PermissionRules rules{.fields = {{u"tblMain"_s, u"City"_s, Permission::Hidden},
                                           {u"tblMain"_s, u"Name"_s, Permission::ReadOnly}}};
    SignIn(7, CDb::userRole, rules);
    // The stored text, SetColumnVisible and the full string each try to bring City back, and the
    // rule must outlast all three.
    Set(u"7.qdfMain.GridColVisible"_s, u"City=1 Name=1"_s);
    grid.OpenGrid();
    SetColumnVisible(Column(u"City"_s), true);
    grid.SetColsVisibleAndOrderByFullString(u"City|1;Name|1"_s, u";"_s);
    EXPECT_EQ(Shown(), u"Name ID Born Paid NameCalc");
    EXPECT_TRUE(Column(u"Name"_s).Locked());
    EXPECT_EQ(Column(u"Name"_s).Access(), ColumnAccess::ReadOnly);
    grid.CloseGrid();

    SignIn(7, CDb::userRole);
    grid.OpenGrid();
    // The full string put City first. That place and its visibility were saved as the user's
    // choice while the rule hid it, so both return once the rule is gone.
    EXPECT_EQ(Shown(), u"City Name ID Born Paid NameCalc") << "hidden by the rule, not by the user";
}

TEST_F(Layout, GivesTheRoomAtTheRightToTextsOnly) {
    Set(u"1.qdfMain.GridColVisible"_s, u"ID=1 City=1 Name=0 Paid=0 Born=0 NameCalc=0"_s);
    for (const QString& last : {u"City"_s, u"ID"_s}) {
        // Written anew in each pass, so both start from the same order. Place 5 is the last of the
        // six columns.
        Set(u"1.qdfMain.GridColOrder"_s, u"ID=1 City=2 Name=3 Born=4 Paid=5 NameCalc=6"_s);
        grid.OpenGrid();
        Column(last).SetOrder(5);
        SetExtendRightColumn(grid.MainGrid(), false);
        EXPECT_EQ(grid.MainGrid().ExtendRightColumn(), last == u"City");
    }
}

TEST_F(Layout, HasOneNameForEachGrid) {
    // The many-to-many case takes its name from this linking table, tblMain_tblUsers.
    db.Con().Execute(u"CREATE TABLE tblMain_tblUsers (MainTableID INTEGER, BoundID INTEGER)"_s);
    struct Case {
        const char* window;
        const char* grid;
        const char* table;
        const char* relation;
        const char* key;
        const char* name;
    };
    // Grids that show the same main table in different windows share one name. A subgrid adds its
    // main table in front, except for GridColMerge. A main grid without a table gets an empty
    // name, so it has no key to store under.
    for (const Case& each : {
             Case{"frmMain", "grdMain", "tblMain", "", "GridColWidth", "1.tblMain.GridColWidth"},
             Case{"frmFind", "grdResults", "tblMain", "", "GridColWidth", "1.tblMain.GridColWidth"},
             Case{"frmDeDuplicate", "grdMain", "tblMain", "", "GridColOrder",
                  "1.tblMain.GridColOrder"},
             Case{"frmMain", "grdMain", "", "", "GridColWidth", ""},
             Case{"frmMain", "grdFilters", "tblMain", "", "GridColWidth",
                  "1.tblMain.Filters.GridColWidth"},
             Case{"frmMain", "grdSub", "tblVisits", "Один-ко-многим", "GridRowHeight",
                  "1.tblMain.tblVisits.GridRowHeight"},
             Case{"frmMain", "grdSub", "tblVisits", "Один-ко-многим", "GridColMerge",
                  "1.tblVisits.GridColMerge"},
             Case{"frmMain", "grdSub", "tblUsers", "Многие-ко-многим", "GridColWidth",
                  "1.tblMain.tblMain_tblUsers.GridColWidth"},
             Case{"frmToolbar", "grdButtons", "", "", "GridColWidth",
                  "1.frmToolbar.grdButtons.GridColWidth"},
             Case{"frmRules", "grdRules", "tblMain", "", "GridColWidth",
                  "1.frmRules.tblMain.grdRules.GridColWidth"},
         }) {
        AppWindow window;
        window.setObjectName(QLatin1String(each.window));
        // Declared after the window, its parent, the control is destroyed first and leaves the
        // parent; in the reverse order the window would delete it as well.
        GridControl control(&window);
        control.setObjectName(QLatin1String(each.grid));
        // The relation names are Cyrillic and need UTF-8; the other texts are plain Latin.
        const QString relation = QString::fromUtf8(each.relation);
        control.SetTable({.name = QLatin1String(each.table),
                          .mainTable = relation.isEmpty() ? QString() : u"tblMain"_s,
                          .isManyToMany = relation == u"Многие-ко-многим"});
        EXPECT_EQ(GetGridSettingName(control, QLatin1String(each.key)),
                  QString::fromLatin1(each.name));
    }
}

TEST_F(Layout, OfADialogStaysOnThisMachine) {
    AppWindow window;
    const LayoutPlace place{.name = u"grdList"_s, .registry = true};
    const LayoutPlace height{.name = u"grdListHeight"_s, .defaultText = u"450"_s, .registry = true};
    GridControl list(&window);
    list.AddColumn(u"Caption"_s);
    EXPECT_FALSE(LoadGridColWidths(list, place));
    // Nothing is stored yet, so the place's own default of 450 applies.
    EXPECT_EQ(LoadGridRowHeight(list, height), 450);
    list.Columns(0).SetWidth(2222);
    list.SetRowHeight(225);
    EXPECT_TRUE(SaveGridColWidths(list, place));
    EXPECT_TRUE(SaveGridRowHeight(list, height));
    EXPECT_EQ(GetRegSetting(u"grdList"_s), u"Caption=2222");
    EXPECT_EQ(LoadGridRowHeight(list, height), 225) << "the usual height of tables is stored";
}

TEST_F(Layout, CostsNoQueryPerColumn) {
    for (int i = 0; i < 40; ++i)
        db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Extra%1 TEXT(50)"_s.arg(i));
    const auto statements = [this](const QString& table) {
        // The grid is opened before tracing starts, so only the statements of LoadGridSettings are
        // counted.
        grid.SetDbTable(table);
        grid.OpenGrid();
        const TableSettings settings(table);
        QStringList ran;
        // SQLite takes a plain function pointer, so the lambda captures nothing and gets the list
        // through the context argument. For this event the last argument is the SQL text.
        const auto add = [](unsigned, void* list, void*, void* sql) {
            static_cast<QStringList*>(list)->append(QString::fromUtf8(static_cast<char*>(sql)));
            return 0;
        };
        sqlite3* file = db.Con().File().Handle();
        sqlite3_trace_v2(file, SQLITE_TRACE_STMT, add, &ran);
        LoadGridSettings(grid.MainGrid(), settings);
        // Tracing must end here, because the connection would otherwise keep a pointer to a list
        // that is gone after the return.
        sqlite3_trace_v2(file, 0, nullptr, nullptr);
        return ran;
    };
    for (const QStringView role : {CDb::administratorRole, CDb::userRole}) {
        SignIn(7, role, {.fields = {{u"tblMain"_s, u"City"_s, Permission::Hidden}}});
        const QStringList ran = statements(u"tblMain"_s);
        // tblMain has 40 extra columns, so a query for each column would make the two counts
        // differ.
        EXPECT_EQ(ran.size(), statements(u"tblVisits"_s).size()) << ran.join(u'\n').toStdString();
    }
}
