#include "ui/grid/gridhost.h"
#include "ui/looks/twips.h"

#include <QApplication>
#include <QDateTime>

using namespace Qt::StringLiterals;

namespace {

/// Colours the second row, and its age in another colour.
class Painter : public GridHost {
public:
    void FetchRowStyle(GridControl&, const QVariant& bookmark, GridStyle& style) override {
        asked += bookmark.toString();
        if (bookmark == u"1"_s)
            style.backColor = QColor(Qt::red);
    }
    void FetchCellStyle(GridColumn& column, const QVariant& bookmark, GridStyle& style) override {
        if (column.DataField() == u"Age" && bookmark == u"1"_s)
            style.backColor = style.foreColor = QColor(Qt::green);
    }
    void FormatText(GridColumn&, QString& text, const QVariant&, bool) override {
        text = u"*****"_s;
    }

    QStringList asked;
};

struct GridLooks : GridTest {
    GridLooks() { grid.SetEvents(&painter); }

    QColor Back(const QString& column, int line) {
        const QPoint corner = Cell(column, line).bottomRight() - QPoint(3, 3);
        return view.viewport()->grab().toImage().pixelColor(corner);
    }

    Painter painter;
};

}  // namespace

TEST_F(GridLooks, LaterStylesWin) {
    grid.FindColumn(u"Age"_s)->SetFetchStyle(true);
    grid.FindColumn(u"Born"_s)->SetStyle({.backColor = QColor(Qt::yellow)});
    EXPECT_EQ(Back(u"Born"_s, 2), QColor(Qt::yellow));
    EXPECT_EQ(Back(u"Born"_s, 1), QColor(Qt::red));
    EXPECT_EQ(Back(u"Age"_s, 1), QColor(Qt::green));
    Do("Down");
    const QColor current(202, 228, 255);
    EXPECT_EQ(Back(u"Born"_s, 1), current);
    EXPECT_EQ(Back(u"Age"_s, 1), QColor(Qt::green));
    grid.SetMarqueeStyle(GridControl::FloatingEditor);
    EXPECT_EQ(Back(u"Born"_s, 1), QColor(Qt::red));
}

TEST_F(GridLooks, OnlyDrawnRowsAreAsked) {
    for (int i = 0; i < 1000; ++i) {
        people->AddNew();
        people->Update();
    }
    QApplication::processEvents();
    painter.asked.clear();
    view.viewport()->grab();
    EXPECT_LE(painter.asked.size(), grid.VisibleRows() + 1);
    painter.asked.clear();
    grid.Scroll(0, 1);
    QApplication::processEvents();
    EXPECT_LE(painter.asked.size(), 3);
}

TEST_F(GridLooks, TextsFollowTheColumn) {
    GridColumn& age = *grid.FindColumn(u"Age"_s);
    age.SetNumberFormat(u"Standard"_s);
    EXPECT_EQ(age.Text(), u"30,00"_s);
    age.SetNumberFormat(u"FormatText Event"_s);
    EXPECT_EQ(age.Text(), u"*****"_s);
    EXPECT_EQ(age.Value(), 30);

    GridColumn& born = *grid.FindColumn(u"Born"_s);
    born.SetNumberFormat(u"dd.MM.yyyy"_s);
    born.SetValue(u"05.03.1990 10:15"_s);
    grid.SetCol(2);
    Do("F2");
    EXPECT_EQ(grid.EditText(), u"05.03.1990 10:15"_s) << "whoever corrects the day keeps the time";
    Do("Enter");
    EXPECT_EQ(people->Fields(2).Value().toDateTime().time(), QTime(10, 15));

    GridColumn& name = *grid.FindColumn(u"Name"_s);
    grid.SetAllowAddNew(true);
    name.SetDefaultValue(u"Имя"_s);
    grid.GoToNewLine();
    EXPECT_EQ(name.Text(), u"Имя"_s);
    EXPECT_FALSE(name.Value().isValid());
}

TEST_F(GridLooks, PlacesAreToldInTwips) {
    const QRect cell = Cell(u"Age"_s, 1);
    const QPoint corner = view.viewport()->mapTo(&grid, cell.center());
    const QPoint point = corner * TwipsPerPixel;
    EXPECT_EQ(grid.PointAt(point), GridControl::Place::Data);
    EXPECT_EQ(grid.RowAt(point.y()), 1);
    EXPECT_EQ(grid.ColAt(point.x()), 1);
    EXPECT_EQ(grid.PointAt({point.x(), 60}), GridControl::Place::Header);
    EXPECT_EQ(grid.PointAt({point.x(), 4000}), GridControl::Place::Outside);
    EXPECT_EQ(grid.RowAt(4000), -1);
    EXPECT_EQ(grid.RowHeight(), 225);
}
