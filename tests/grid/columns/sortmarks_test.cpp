/*
 * Checks which sort mark each column header gets for a given sort text.
 */
#include "grid/columns/sortmarks.h"

#include "ui/grid/gridcontrol.h"
#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

/// Four columns without rows: A, B, C, D.
struct SortedColumns : testing::Test {
    SortedColumns() {
        // B is captioned "A", so a search by caption instead of field would mark the wrong column.
        for (const QString& field : {u"A"_s, u"B"_s, u"C"_s, u"D"_s})
            grid.AddColumn(field, field == u"B" ? u"A"_s : field);
    }
    QString Marks() const {
        QStringList marks;
        for (const GridColumn* column : grid.ColumnsInOrder())
            marks += column->SortImageName().mid(7);
        return marks.join(u'|');
    }

    GridControl grid;
};

}  // namespace

TEST_F(SortedColumns, ShowTheirSort) {
    const struct {
        QString sort;
        QString marks;
    } cases[] = {
        {u"[B] DESC"_s, u"|DESC||"_s},  {u"C, A DESC"_s, u"DESC2||1|"_s},
        {u"A, Gone, B"_s, u"1|3||"_s},  {u"1 DESC"_s, u"DESC|||"_s},
        {u"A, B, C, D"_s, u"1|2|3|"_s}, {{}, u"|||"_s},
    };
    for (const auto& each : cases) {
        ShowSort(grid, SortFromText(each.sort));
        EXPECT_EQ(Marks(), each.marks) << each.sort.toStdString();
    }
}
