#include "ui/controls/scrollpane.h"

#include "ui/windows/keys.h"

#include <QCheckBox>
#include <QPushButton>
#include <QVBoxLayout>

#include <gtest/gtest.h>

// Space changed a box that nobody could see.
TEST(ScrollPane, ShowsWhatGetsTheFocusFromOutside) {
    QWidget window;
    auto* inputs = new QVBoxLayout;
    QList<QCheckBox*> boxes;
    for (int i = 0; i < 30; ++i)
        inputs->addWidget(boxes.emplaceBack(new QCheckBox));
    auto* rows = new QVBoxLayout(&window);
    rows->setSizeConstraint(QLayout::SetNoConstraint);
    rows->addWidget(new ScrollPane(inputs), 1);
    auto* apply = new QPushButton;
    rows->addWidget(apply);
    window.resize(200, 150);
    window.show();
    window.activateWindow();
    QCoreApplication::processEvents();

    for (QCheckBox* box : {boxes.last(), boxes.first()}) {
        apply->setFocus();
        SendKey(*apply, box == boxes.first() ? Qt::Key_Tab : Qt::Key_Backtab);
        EXPECT_EQ(QApplication::focusWidget(), box);
        EXPECT_FALSE(box->visibleRegion().isEmpty());
    }
}
