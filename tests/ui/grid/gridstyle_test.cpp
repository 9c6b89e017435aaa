#include "ui/grid/gridstyle.h"

#include <gtest/gtest.h>

TEST(GridStyle, TheLaterStyleWinsOnlyWhereItSaysSomething) {
    GridStyle row{.backColor = QColor(Qt::red), .bold = true};
    row.Add({.bold = false, .italic = true});
    EXPECT_EQ(row.backColor, QColor(Qt::red));
    EXPECT_EQ(row.bold, false);
    EXPECT_EQ(row.italic, true);
    EXPECT_FALSE(row.foreColor);
}
