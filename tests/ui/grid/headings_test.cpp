#include "ui/grid/gridhost.h"
#include "ui/looks/twips.h"

#include <QApplication>
#include <QHeaderView>

using namespace Qt::StringLiterals;

namespace {

struct GridHeadings : GridTest {
    QWidget& headings = *view.horizontalHeader()->viewport();

    /// The edge between two headings, or a place so far from it.
    QPoint Edge(int column, int away = 0) const {
        return {view.columnViewportPosition(column) + view.columnWidth(column) + away, 5};
    }
    std::string Order() const {
        QString fields;
        for (const GridColumn* column : grid.ColumnsInOrder())
            fields += column->DataField() + u' ';
        return fields.toStdString();
    }
};

}  // namespace

TEST_F(GridHeadings, OnlyADragWritesAWidth) {
    grid.SetExtendRightColumn(true);
    window->resize(700, 300);
    EXPECT_EQ(view.columnWidth(0), 103);
    EXPECT_GT(view.columnWidth(3), 200);
    user.Click({headings, Edge(0)});
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(grid.Columns(i).Width(), 1544);
    EXPECT_EQ(host.Log(), "");
    user.Drag({headings, Edge(0)}, Edge(0, 20));
    EXPECT_EQ(grid.Columns(0).Width(), ToTwips(123));
    EXPECT_EQ(grid.Columns(1).Width(), 1544);
    EXPECT_EQ(host.Log(), "ColResize Name");
    host.refused = {u"ColResize"_s};
    user.Drag({headings, Edge(0)}, Edge(0, 20));
    EXPECT_EQ(grid.Columns(0).Width(), ToTwips(123));
    grid.Columns(0).SetAllowSizing(false);
    user.Drag({headings, Edge(0)}, Edge(0, 20));
    EXPECT_EQ(host.Log(), "ColResize Name");
}

TEST_F(GridHeadings, WidthsAreStoredForAUsualSystemFont) {
    const QFont usual = QApplication::font();
    const auto restore = qScopeGuard([&] { QApplication::setFont(usual); });
    QFont large = usual;
    large.setPointSize(22);
    QApplication::setFont(large);
    window->resize(700, 300);
    grid.Columns(0).SetWidth(1500);
    QCoreApplication::processEvents();
    EXPECT_EQ(view.columnWidth(0), 200);
    user.Drag({headings, Edge(0)}, Edge(0, 20));
    EXPECT_EQ(view.columnWidth(0), 220);
    EXPECT_EQ(grid.Columns(0).Width(), 1650);
}

TEST_F(GridHeadings, AreClickedAndMoved) {
    user.Click({headings, Edge(1, -20)});
    EXPECT_EQ(host.Log(), "HeadClick Age");
    user.Drag({headings, Edge(0, -50)}, Edge(2, -10));
    EXPECT_EQ(host.Log(), "ColMove Name 2");
    EXPECT_EQ(Order(), "Age Born Name Paid ");
    EXPECT_EQ(view.columnViewportPosition(1), 0);
    host.refused = {u"ColMove"_s};
    user.Drag({headings, Edge(0, -50)}, Edge(1, -90));
    EXPECT_EQ(host.Log(), "ColMove Name 0");
    grid.SetAllowColMove(false);
    user.Drag({headings, Edge(0, -50)}, Edge(1, -90));
    EXPECT_EQ(host.Log(), "");
    EXPECT_EQ(Order(), "Age Born Name Paid ");
}

TEST_F(GridHeadings, AreDraggedIntoGroupsAndOut) {
    grid.SetGrouping(true);
    QCoreApplication::processEvents();
    user.Drag({headings, Edge(1, -50)}, QPoint(30, -15));
    EXPECT_EQ(host.Log(), "GroupColMove");
    EXPECT_EQ(grid.GroupColumns(), QList{&grid.Columns(1)});
    EXPECT_EQ(view.columnViewportPosition(1), 0);
    EXPECT_EQ(Order(), "Name Age Born Paid ");
    EXPECT_EQ(grid.Splits().size(), 2);
    QWidget& area = *grid.findChild<QWidget*>(u"GroupArea"_s);
    user.Drag({area, {20, 15}}, {200, 100});
    EXPECT_EQ(host.Log(), "GroupColMove");
    EXPECT_TRUE(grid.GroupColumns().isEmpty());
}

TEST_F(GridHeadings, ObeyKeysToo) {
    grid.SetGrouping(true);
    Do("Alt+Right");
    EXPECT_EQ(host.Log(), "ColResize Name");
    EXPECT_EQ(grid.Columns(0).Width(), ToTwips(113));
    Do("Alt+Shift+Right");
    EXPECT_EQ(host.Log(), "ColMove Name 1");
    EXPECT_EQ(Order(), "Age Name Born Paid ");
    Do("Alt+Shift+Up");
    EXPECT_EQ(host.Log(), "GroupColMove");
    EXPECT_EQ(grid.GroupColumns(), QList{&grid.Columns(0)});
    Do("Alt+Shift+Down");
    EXPECT_TRUE(grid.GroupColumns().isEmpty());
    host.refused = {u"ColMove"_s, u"ColResize"_s};
    Do("Alt+Left");
    Do("Alt+Shift+Left");
    EXPECT_EQ(grid.Columns(0).Width(), ToTwips(113));
    EXPECT_EQ(Order(), "Age Name Born Paid ");
}

TEST_F(GridTest, RecordSelectorsMarkRows) {
    host.quiet.removeOne(u"SelChange"_s);
    const auto select = [&](int line) { user.Click(SelectorOf(grid, line)); };
    select(2);
    EXPECT_EQ(host.Log(), "RowColChange 0 0; SelChange 1");
    EXPECT_EQ(grid.SelBookmarks(), QList{people->BookmarkAt(3)});
    Do("Shift+Up");
    EXPECT_EQ(grid.SelBookmarks(), (QList{people->BookmarkAt(3), people->BookmarkAt(2)}));
    user.RightClick(CellOf(grid, 0, u"Age"_s));
    EXPECT_EQ(grid.SelBookmarks().size(), 2);
    host.Log();
    Do("Delete");
    EXPECT_EQ(host.Log(), "");
    grid.SetAllowDelete(true);
    Do("Delete");
    EXPECT_EQ(host.Log(), "BeforeDelete; AfterDelete; SelChange 0");
    EXPECT_EQ(Rows(), "Анна 30");
    select(0);
    Do("Age:0");
    EXPECT_TRUE(grid.SelBookmarks().isEmpty());

    grid.SetAllowAddNew(true);
    Do("Ctrl+Down Shift+Up");
    EXPECT_EQ(grid.SelBookmarks().size(), 1) << "the empty line is no row to delete";
}

TEST_F(GridTest, TheMarkOfOneRowIsForgottenInAnother) {
    const std::function<void()> ways[] = {[&] { Do("Down"); },
                                          [&] { user.RightClick(CellOf(grid, 2, u"Age"_s)); },
                                          [&] { people->Find(u"Age = 50"_s); }};
    for (const auto& turn : ways) {
        user.Click(SelectorOf(grid, 0));
        EXPECT_EQ(grid.SelBookmarks().size(), 1);
        turn();
        EXPECT_TRUE(grid.SelBookmarks().isEmpty());
    }
    for (const auto& [modifier, count] :
         {std::pair(Qt::ShiftModifier, 3), {Qt::ControlModifier, 2}}) {
        user.Click(SelectorOf(grid, 0));
        Do("Down");
        user.Click(SelectorOf(grid, 2), modifier);
        EXPECT_EQ(grid.SelBookmarks().size(), count) << "several are marked with keys in between";
    }
    user.Click(SelectorOf(grid, 0), Qt::ControlModifier);
    EXPECT_EQ(grid.SelBookmarks().size(), 1);
    user.RightClick(CellOf(grid, 0, u"Age"_s));
    EXPECT_TRUE(grid.SelBookmarks().isEmpty()) << "the menu is meant for the current row";
}

TEST_F(GridTest, AClickMarksOneRowAlsoWhenTheHandSlips) {
    Spot selector = SelectorOf(grid, 0);
    selector.point.ry() += view.rowHeight(0) / 2 - 4;
    user.Drag(selector, selector.point + QPoint(0, 6));
    EXPECT_EQ(grid.SelBookmarks().size(), 1);
    user.Drag(selector, selector.point + QPoint(0, view.rowHeight(0)));
    EXPECT_EQ(grid.SelBookmarks().size(), 2);
}

/// There the rows end at the lower edge, and don't begin at the upper one.
TEST_F(GridTest, TheMiddleOfASelectorMarksAtTheEndOfAListToo) {
    for (int i = 0; i < 30; ++i) {
        people->AddNew();
        people->Update();
    }
    for (int more = 0; more < view.rowHeight(0); ++more) {
        grid.resize(grid.width(), 200 + more);
        QCoreApplication::processEvents();
        grid.SetSelBookmarks({});
        Do("Ctrl+Up Ctrl+Down");
        user.Click(SelectorOf(grid, 30));
        EXPECT_EQ(grid.SelBookmarks(), QList{people->BookmarkAt(31)}) << more;
    }
}
