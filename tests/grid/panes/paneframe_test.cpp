#include "grid/panes/paneframe.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QMouseEvent>

#include <gtest/gtest.h>

TEST(PaneFrame, OnlyAMovedBarChangesASize) {
    PaneFrame frame({new QWidget, new QWidget, new QWidget, new QWidget, new QWidget, new QWidget,
                     new QWidget, new QWidget, new QWidget});
    frame.resize(600, 400);
    frame.SetState({.subTables = true, .subTablesHeight = 12000});
    int moves = 0;
    QObject::connect(&frame, &PaneFrame::Moved, [&](PaneBar bar) {
        EXPECT_EQ(bar, PaneBar::BelowGrid);
        ++moves;
    });

    auto* bar = frame.findChild<SplitterBar*>(QStringLiteral("picHD2BelowGridAboveSub"));
    const int place = bar->Place();
    QMouseEvent click(QEvent::MouseButtonRelease, QPointF(), QPointF(), Qt::LeftButton, {}, {});
    QCoreApplication::sendEvent(bar, &click);
    EXPECT_EQ(moves, 0);
    EXPECT_EQ(frame.State().subTablesHeight, 12000);

    QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
    QCoreApplication::sendEvent(bar, &down);
    EXPECT_EQ(moves, 1);
    EXPECT_GT(bar->Place(), place);
    EXPECT_EQ(frame.State().subTablesHeight, 400 * 15 - bar->Place() - SplitterBar::thickness);
}
