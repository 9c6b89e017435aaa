#include "grid/panes/panelayout.h"

#include <QRegion>

#include <gtest/gtest.h>

namespace {

struct LayoutCase {
    const char* name;
    PaneState state;
    QSize room = {15000, 10500};
};

const LayoutCase layoutCases[] = {
    {"rows alone", {}},
    {"right panel", {.rightPanel = true}},
    {"pictures", {.pictures = true}},
    {"pictures, right panel", {.rightPanel = true, .pictures = true}},
    {"sub-tables", {.subTables = true}},
    {"sub-tables, right panel", {.rightPanel = true, .subTables = true}},
    {"both", {.subTables = true, .pictures = true}},
    {"both, right panel", {.rightPanel = true, .subTables = true, .pictures = true}},
    {"filters", {.filterBar = true}},
    {"filters, right panel", {.filterBar = true, .rightPanel = true}},
    {"tip", {.filterBar = true, .tip = true}},
    {"tip, right panel", {.filterBar = true, .tip = true, .rightPanel = true}},
    {"tip without filters", {.tip = true, .rightPanel = true}},
    {"tree", {.tree = true, .pictures = true}},
    {"all", {true, true, true, true, true, true}},
    {"all but the right panel", {true, true, true, false, true, true}},
    {"made on a large screen",
     {true, true, true, true, true, true, 20000, 20000, 20000, 20000, 20000, 20000}},
    {"the same without a right panel",
     {true, true, true, false, true, true, 20000, 20000, 20000, 20000, 20000, 20000}},
    {"stored sizes are broken", {true, true, true, true, true, true, -5, 0, 0, 0, 0, 0}},
    {"small", {true, true, true, true, true, true}, {5700, 3940}},
};

struct ShownPane {
    const char* name;
    QRect PaneRects::*place;
    bool shown;
    QSize least;
};

std::vector<ShownPane> PanesOf(const PaneState& state) {
    return {{"toolbar", &PaneRects::toolbar, true, {1, 500}},
            {"filters", &PaneRects::filterBar, state.filterBar, {2333, 740}},
            {"tip", &PaneRects::tip, state.filterBar && state.tip, {654, 740}},
            {"tree", &PaneRects::tree, state.tree, {630, 800}},
            {"caption", &PaneRects::caption, true, {2333, 295}},
            {"grid", &PaneRects::grid, true, {2333, 800}},
            {"sub-tables", &PaneRects::subTables, state.subTables, {2333, 945}},
            {"pictures", &PaneRects::pictures, state.pictures, {2400, 945}},
            {"right panel", &PaneRects::rightPanel, state.rightPanel, {2400, 800}}};
}

}  // namespace

TEST(PaneLayout, GivesEveryPaneItsOwnRoom) {
    for (const LayoutCase& each : layoutCases) {
        SCOPED_TRACE(each.name);
        const PaneRects panes = ArrangePanes(each.state, {}, each.room);
        QRegion taken;
        for (const ShownPane& pane : PanesOf(each.state)) {
            SCOPED_TRACE(pane.name);
            const QRect place = panes.*pane.place;
            ASSERT_EQ(!place.isEmpty(), pane.shown);
            if (!pane.shown)
                continue;
            EXPECT_GE(place.width(), pane.least.width());
            EXPECT_GE(place.height(), pane.least.height());
            EXPECT_FALSE(taken.intersects(place));
            taken += place;
        }
        QRegion bars;
        for (const QRect& bar : panes.bars)
            bars += bar;
        EXPECT_FALSE(taken.intersects(bars));
        EXPECT_EQ(taken + bars, QRegion(QRect(QPoint(), each.room)));
        EXPECT_EQ(panes.Bar(PaneBar::BelowGrid).isEmpty(),
                  !each.state.subTables && !each.state.pictures);
    }
}

TEST(PaneLayout, ABarStaysWhereItWasLetGo) {
    for (const LayoutCase& each : layoutCases) {
        for (int i = 0; i < paneBarCount; ++i) {
            SCOPED_TRACE(testing::Message() << each.name << ", bar " << i);
            const auto bar = PaneBar(i);
            const auto place = [&](const PaneState& state) {
                const QRect rect = ArrangePanes(state, {}, each.room).Bar(bar);
                return rect.width() > rect.height() ? rect.y() : rect.x();
            };
            if (ArrangePanes(each.state, {}, each.room).Bar(bar).isEmpty())
                continue;
            const auto [least, most] = GetBarLimits(bar, each.state, {}, each.room);
            ASSERT_LE(least, most);
            for (const int there : {least, (least + most) / 2, most})
                EXPECT_EQ(place(MoveBar(bar, there, each.state, {}, each.room)), there);
        }
    }
}

TEST(PaneLayout, SizesOfALargeScreenComeBackOnIt) {
    const PaneState state{
        .tree = true, .subTables = true, .treeWidth = 9000, .subTablesHeight = 8000};
    EXPECT_LT(ArrangePanes(state, {}, {9000, 6000}).subTables.height(), 8000);
    const PaneState moved = MoveBar(PaneBar::BesideTree, 3000, state, {}, {9000, 6000});
    EXPECT_EQ(ArrangePanes(moved, {}, {30000, 20000}).subTables.height(), 8000);
}

TEST(PaneLayout, TheTipLeavesRoomForTheValuesOfFilters) {
    const PaneState state{.filterBar = true, .tip = true, .tipWidth = 4000};
    EXPECT_EQ(ArrangePanes(state, {}, {13000, 10000}).tip.width(), 4000);
    EXPECT_GE(ArrangePanes(state, {}, {8800, 7000}).filterBar.width(), 6400);
}

TEST(PaneLayout, OtherPanesShrinkBeforeTheRows) {
    const PaneState state{.filterBar = true, .subTables = true, .subTablesHeight = 2700};
    const PaneRects roomy = ArrangePanes(state, {}, {13000, 10000});
    EXPECT_EQ(roomy.filterBar.height(), state.filterBarHeight);
    EXPECT_EQ(roomy.subTables.height(), state.subTablesHeight);

    const PaneRects low = ArrangePanes(state, {}, {13000, 6400});
    EXPECT_GE(low.grid.height(), 2400);
    EXPECT_LT(low.filterBar.height(), state.filterBarHeight);
    EXPECT_LT(low.subTables.height(), state.subTablesHeight);
}
