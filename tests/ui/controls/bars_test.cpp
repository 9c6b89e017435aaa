#include "ui/controls/splitterbar.h"
#include "ui/controls/statusbar.h"
#include "ui/controls/toolbar.h"
#include "ui/controls/treebox.h"
#include "ui/looks/tags.h"

#include <QCoreApplication>
#include <QMouseEvent>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Bars, AToolbarKeepsButtonsOffThatTheirTagForbids) {
    QToolBar toolbar;
    AddToolbarButton(toolbar, {.key = u"Add"_s, .tip = u"Добавить"_s});
    SetTagValue(&AddToolbarButton(toolbar, {.key = u"Delete"_s}), u"Enabled"_s, u"0"_s);
    const auto enabled = [&](const QString& key) {
        return toolbar.findChild<QAction*>(key)->isEnabled();
    };
    EnableToolbarButtons(toolbar, false);
    EXPECT_FALSE(enabled(u"Add"_s));
    EnableToolbarButtons(toolbar, true);
    EXPECT_TRUE(enabled(u"Add"_s));
    EXPECT_FALSE(enabled(u"Delete"_s));
}

TEST(Bars, PanelsAreShownByFlagsAndAllOfThemWhenFlagsAreMissing) {
    StatusBar bar;
    for (const QString& key : {u"Main"_s, u"User"_s, u"Totals"_s})
        bar.AddPanel(key, key);
    const auto shown = [&] {
        QString keys;
        for (const StatusPanel* panel : bar.Panels())
            keys += panel->isHidden() ? QString() : panel->objectName() + u' ';
        return keys;
    };
    SetVisibilityFromText(bar, u"1 0 -1"_s);
    EXPECT_EQ(shown(), u"Main Totals "_s);
    SetVisibilityFromText(bar, u"0 0"_s);
    EXPECT_EQ(shown(), u"Main User Totals "_s);
}

TEST(Tree, RefusesASecondKeyAndForgetsNodesThatAreGone) {
    TreeBox tree;
    int expanded = 0;
    QObject::connect(&tree, &QTreeWidget::itemExpanded, [&] { ++expanded; });
    TreeNode* root = tree.Add(nullptr, u"All"_s, u"(Все)"_s);
    root->setExpanded(true);
    EXPECT_EQ(expanded, 1) << "a node is filled when it is expanded, by code too";
    TreeNode* town = tree.Add(root, u"(Все)\\Ржев"_s, u"Ржев"_s);
    TreeNode* street = tree.Add(town, {}, u" "_s);
    EXPECT_EQ(tree.Add(root, u"(Все)\\Ржев"_s, u"Ржев"_s), nullptr);
    EXPECT_EQ(street->FullPath(), u"(Все)\\Ржев\\ "_s);
    EXPECT_EQ(street->Level(), 2);
    EXPECT_EQ(tree.Find(u"(Все)\\Ржев"_s), town);

    delete town;
    EXPECT_EQ(tree.Find(u"(Все)\\Ржев"_s), nullptr);
    EXPECT_NE(tree.Add(root, u"(Все)\\Ржев"_s, u"Ржев"_s), nullptr);
    tree.clear();
    EXPECT_EQ(tree.Find(u"All"_s), nullptr);
}

TEST(Splitter, MovesBetweenItsLimitsByTheLeftButtonOnly) {
    QWidget panes;
    panes.resize(400, 400);
    SplitterBar::Limits limits{1500, 4500};
    SplitterBar bar(
        Qt::Horizontal, [&] { return limits; }, &panes);
    bar.move(200, 0);
    const auto drag = [&](int pixels, Qt::MouseButton button) {
        for (const auto& [type, x] :
             {std::pair{QEvent::MouseButtonPress, 1}, {QEvent::MouseMove, 1 + pixels}}) {
            QMouseEvent event(type, QPointF(x, 5), QPointF(x, 5), button, button, Qt::NoModifier);
            QCoreApplication::sendEvent(&bar, &event);
        }
        return bar.Place();
    };
    EXPECT_EQ(drag(50, Qt::LeftButton), 3750);
    EXPECT_EQ(drag(10, Qt::RightButton), 3750);
    EXPECT_EQ(drag(50, Qt::LeftButton), 3750) << "onto the limit";
    limits.most = 2000;
    EXPECT_EQ(drag(-10, Qt::LeftButton), 3600) << "back from beyond a limit that came nearer";
    EXPECT_EQ(drag(-200, Qt::LeftButton), 3600);
}
