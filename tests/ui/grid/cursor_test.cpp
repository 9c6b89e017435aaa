#include "data/recordset_database.h"
#include "ui/grid/gridhost.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

TEST_F(GridTest, KeysMoveTheRecordset) {
    // The cursor skips Born, which takes no focus, and Paid, which is hidden.
    grid.FindColumn(u"Born"_s)->SetAllowFocus(false);
    grid.FindColumn(u"Paid"_s)->SetVisible(false);
    grid.SetAllowAddNew(true);
    const struct {
        const char* keys;
        int row;
        int column;
    } cases[] = {
        {"Down", 1, 0},      {"PgDown", 3, 0},    {"Up", 2, 0},        {"PgUp", 0, 0},
        {"Up", 0, 0},        {"Right", 0, 1},     {"Right", 0, 1},     {"Home", 0, 0},
        {"End", 0, 1},       {"Left", 0, 0},      {"Left", 0, 0},      {"Tab", 0, 1},
        {"Shift+Tab", 0, 0}, {"Ctrl+Down", 3, 0}, {"Ctrl+Home", 0, 0}, {"Ctrl+End", 3, 1},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.keys);
        Do(test.keys);
        EXPECT_EQ(grid.Row(), test.row);
        EXPECT_EQ(grid.Col(), test.column);
        EXPECT_EQ(people->AbsolutePosition(),
                  test.row < 3 ? qint64(test.row + 1) : qint64(Recordset::AfterLast));
    }
}

TEST_F(GridTest, MovesOfTheRecordsetMoveTheGrid) {
    people->Find(u"Age = 50"_s);
    EXPECT_EQ(grid.Row(), 2);
    EXPECT_EQ(grid.FindColumn(u"Name"_s)->Value(), u"Вера"_s);
    people->Clone()->MoveFirst();
    EXPECT_EQ(grid.Row(), 2);
    people->Find(u"Age = 7"_s);
    EXPECT_EQ(grid.Row(), -1);
    EXPECT_TRUE(Values::IsNull(grid.Bookmark()));
    EXPECT_FALSE(grid.FindColumn(u"Name"_s)->Value().isValid());
    people->AddNew();
    EXPECT_EQ(grid.Row(), 3);
    EXPECT_EQ(grid.GetAddState(), GridControl::NewRowPending);
    people->CancelUpdate();
    people->MoveFirst();
    people->Delete();
    EXPECT_EQ(grid.Row(), -1);
    people->MoveNext();
    EXPECT_EQ(grid.Row(), 0);
    people->Close();
    EXPECT_EQ(grid.ColumnCount(), 4);
    EXPECT_EQ(host.Log(),
              "RowColChange 0 0; RowColChange 2 0; RowColChange - 0; RowColChange - 0; "
              "RowColChange - 0; RowColChange 0 0; RowColChange - 0; RowColChange 1 0");
}

TEST_F(GridTest, AReloadTellsOfOneMove) {
    {
        const HoldEvents hold(grid);
        people->SetSort(u"Age DESC"_s);
        people->Find(u"Age = 40"_s);
        grid.SetCol(1);
        EXPECT_EQ(host.Log(), "");
    }
    EXPECT_EQ(host.Log(), "RowColChange 0 0");
    {
        const HoldEvents hold(grid);
        grid.SetCol(0);
        grid.SetCol(1);
    }
    EXPECT_EQ(host.Log(), "");
    grid.ReBind();
    EXPECT_EQ(host.Log(), "RowColChange - -1");
}

TEST_F(GridTest, AHandlerMayMoveOn) {
    host.on = [this](const QString& event) {
        if (event == u"RowColChange" && grid.Col() == 1)
            grid.SetCol(2);
    };
    Do("Right");
    EXPECT_EQ(host.Log(), "RowColChange 0 0; RowColChange 0 1");
    EXPECT_EQ(grid.Col(), 2);
}

TEST_F(GridTest, ColumnsAreMadeOnceAndKept) {
    grid.FindColumn(u"Age"_s)->SetWidth(700);
    grid.FindColumn(u"Age"_s)->SetOrder(0);
    grid.ReBind();
    EXPECT_EQ(grid.FindColumn(u"Age"_s)->Width(), 700);
    EXPECT_EQ(grid.FindColumn(u"Age"_s)->Order(), 0);
    EXPECT_EQ(grid.FindColumn(u"Name"_s)->Width(), 1544);
    grid.SetDataSource(nullptr);
    EXPECT_EQ(grid.ColumnCount(), 4);
    grid.ClearFields();
    EXPECT_FALSE(grid.HasDataColumns());
    EXPECT_EQ(grid.ColumnCount(), 2);
    EXPECT_EQ(grid.Col(), -1);
}

TEST_F(GridTest, TheEmptyLineIsLeftBeforeItGoes) {
    grid.SetAllowAddNew(true);
    EXPECT_EQ(grid.VisibleRows(), 4);
    Do("Name:3 'x'");
    host.refused = {u"BeforeUpdate"_s};
    grid.SetAllowAddNew(false);
    EXPECT_TRUE(grid.AllowAddNew());
    host.refused.clear();
    grid.SetAllowAddNew(false);
    EXPECT_EQ(grid.VisibleRows(), 4);
    EXPECT_EQ(grid.Row(), 3);
    EXPECT_EQ(Rows(), "Анна 30; Борис 40; Вера 50; x ");
    grid.SetAllowAddNew(true);
    grid.GoToNewLine();
    grid.SetAllowAddNew(false);
    EXPECT_EQ(grid.Row(), 3);
}

namespace {

/// People in the order of their names. Saving one reads them all anew, so that they move.
struct RowsReadAnew : RecordsetDatabase {
    RowsReadAnew() { Show(u"Person"_s); }

    void Show(const QString& table) {
        rows->Open(u"SELECT * FROM %1 ORDER BY Name"_s.arg(table), connection, Recordset::Keyset);
        shown.grid.ClearFields();
        shown.grid.SetDataSource(rows);
        if (GridColumn* paid = shown.grid.FindColumn(u"Paid"_s))
            paid->Items().SetPresentation(ValueItems::CheckBox);
        shown.host.on = [this](const QString& event) {
            if (event != u"AfterUpdate")
                return;
            if (whileSaving)
                whileSaving();
            rows->Requery();
        };
    }
    QVariant Current(const QString& field) const { return rows->Fields(field).Value(); }

    std::shared_ptr<Recordset> rows = std::make_shared<Recordset>();
    ShownGrid shown;
    std::function<void()> whileSaving;
};

}  // namespace

TEST_F(RowsReadAnew, GiveAClickToTheRowThatWasClicked) {
    shown.Do("Name:0 'Яна' Name:2");
    EXPECT_EQ(Current(u"Name"_s), u"Вера"_s);
    EXPECT_EQ(shown.grid.Row(), 1);
    EXPECT_EQ(Value(u"SELECT Name FROM Person WHERE ID = 1"_s), u"Яна"_s);

    // Her tick is cleared too, and not only by a second click, which would hit another row.
    shown.Do("Name:0 'Юрий' Paid:1");
    EXPECT_EQ(Current(u"Name"_s), u"Вера"_s);
    EXPECT_EQ(shown.grid.Row(), 0);
    EXPECT_FALSE(Current(u"Paid"_s).toBool());
}

/// There is no room to scroll the row back under the mouse.
TEST_F(RowsReadAnew, GiveATickAndADoubleClickToTheRowThatWasClicked) {
    shown.Do("Name:0 'Яна' Paid:1");
    shown.grid.Update();
    EXPECT_EQ(Value(u"SELECT Name FROM Person WHERE Paid AND ID < 3"_s), u"Борис"_s);
    shown.Do("Name:0 'Эмма'");
    user.DoubleClick(CellOf(shown.grid, 1, u"Name"_s));
    EXPECT_EQ(Current(u"Name"_s), u"Вера"_s);

    shown.grid.SetHeadLines(2);
    whileSaving = [this] { shown.grid.SetHeadLines(1); };
    shown.Do("Name:0 'Юлия'");
    user.DoubleClick(CellOf(shown.grid, 1, u"Name"_s));
    EXPECT_EQ(Current(u"Name"_s), u"Эмма"_s) << "all rows have moved";
}

TEST_F(RowsReadAnew, GiveATickForADeletedRowToNoOther) {
    whileSaving = [this] { connection.Execute(u"DELETE FROM Person WHERE Name = 'Вера'"_s); };
    shown.Do("Name:0 'Яна' Paid:2");
    shown.grid.Update();
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM Person WHERE Paid"_s).toInt(), 0);
}

/// Whoever goes on to the next new row must not type over a record that is already there.
TEST_F(RowsReadAnew, KeepTheEmptyLineBehindWhatOthersHaveAdded) {
    Show(u"People"_s);
    shown.grid.SetAllowAddNew(true);
    whileSaving = [this] { connection.Execute(u"INSERT INTO Person (Name) VALUES ('Глеб')"_s); };
    for (const char* way : {"Name:3 'Яна' Down", "'Ева' Tab Tab Tab Tab"}) {
        SCOPED_TRACE(way);
        shown.Do(way);
        EXPECT_EQ(shown.grid.GetAddState(), GridControl::OnEmptyLine);
    }
}
