#include "grid/panes/paneframe.h"

#include "ui/user.h"

#include <gtest/gtest.h>

TEST(PaneFrame, OnlyAMovedBarChangesASize) {
    PaneFrame frame({new QWidget, new QWidget, new QWidget, new QWidget, new QWidget, new QWidget,
                     new QWidget, new QWidget, new QWidget});
    frame.resize(600, 400);
    frame.SetState({.subTables = true, .subTablesHeight = 12000});
    frame.show();
    int moves = 0;
    QObject::connect(&frame, &PaneFrame::Moved, [&](PaneBar bar) {
        EXPECT_EQ(bar, PaneBar::BelowGrid);
        ++moves;
    });

    auto* bar = frame.findChild<SplitterBar*>(QStringLiteral("picHD2BelowGridAboveSub"));
    const int place = bar->Place();
    user.Click(*bar);
    EXPECT_EQ(moves, 0);
    EXPECT_EQ(frame.State().subTablesHeight, 12000);

    user.Drag(*bar, bar->rect().center() + QPoint(0, 20));
    EXPECT_EQ(moves, 1);
    EXPECT_GT(bar->Place(), place);
    EXPECT_EQ(frame.State().subTablesHeight, 400 * 15 - bar->Place() - SplitterBar::thickness);
}
