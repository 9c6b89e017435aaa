/*
 * Checks how a visibility rule, which names the columns to show for records whose field has a
 * given value, acts on an open grid. Both tests store the rule and insert records before OpenGrid,
 * then look at the visible columns. One compares the stored layout after closing, the other
 * applies the rule under permissions.
 */
#include "db/practice.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"

using namespace Qt::StringLiterals;

namespace {

struct RecordFields : Practice {};

}  // namespace

// What a rule shows and hides must not become the user's layout.
TEST_F(RecordFields, FollowTheRecordAndLeaveTheLayout) {
    db.SetNoUser();
    for (const QString& city : {u"Ржев"_s, u"Тверь"_s})
        db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Анна', '%1')"_s.arg(city));
    ASSERT_TRUE(
        db.UpdateDbSetting(u"tblMain.ConditionalVisibility"_s, u"City|=|Ржев|Name, Born"_s));
    ASSERT_TRUE(
        db.UpdateDbSetting(u"1.tblMain.GridColVisible"_s, u"ID=1 Born=0 Name=1 City=1 Paid=1"_s));
    const QString layout = Stored(u"1.tblMain.GridColVisible"_s);
    MyGrid grid;
    grid.SetDbTable(u"tblMain"_s);
    const auto shown = [&] {
        return grid.GetColumnsFullString(
            {.property = u"DataField"_s, .delim = u" "_s, .onlyVisible = true});
    };
    for (int i = 0; i < 3; ++i) {
        grid.OpenGrid();
        // The first record is in Ржев, so the rule shows Name and Born, though the layout hides
        // Born; for Тверь the layout applies again.
        EXPECT_EQ(shown(), u"Born Name");
        grid.MoveNext();
        EXPECT_EQ(shown(), u"ID Name City Paid");
        // Closes the grid while the rule is in force, when its columns could be saved as the
        // layout.
        grid.MoveFirst();
        grid.CloseGrid();
        EXPECT_EQ(Stored(u"1.tblMain.GridColVisible"_s), layout);
    }
}

TEST_F(RecordFields, DoNotGiveAHiddenFieldAway) {
    db.SetNoUser();
    db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Анна', 'Ржев')"_s);
    db.StoreSetting(u"tblMain.ConditionalVisibility"_s, u"City|=|Ржев|Name"_s);
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    MyGrid grid;
    grid.SetDbTable(u"tblMain"_s);
    for (const QString& hidden : {u"Born"_s, u"City"_s}) {
        db.SetPermissions({.fields = {{u"tblMain"_s, hidden, Permission::Hidden}}});
        grid.OpenGrid();
        // With City hidden the rule is not applied, since the missing columns would tell that the
        // city is Ржев.
        EXPECT_EQ(grid.MainGrid().FindColumn(u"Paid"_s)->Visible(), hidden == u"City");
        grid.CloseGrid();
    }
    db.SetPermissions({});
}
