#include "grid/rules/colourrules.h"

#include "grid/columns/columnstate.h"
#include "grid/shownrows.h"
#include "ui/looks/colours.h"

using namespace Qt::StringLiterals;

namespace {

struct ColouredRows : ShownRows {
    ColouredRows() {
        Add(u"Name, City, Paid"_s, {u"'Вера', 'Ржев', 1"_s, u"'Анна', 'Тверь', 0"_s});
        Show(u"SELECT * FROM qdfMain"_s);
        grid.FindColumn(u"City"_s)->SetCaption(u"Город"_s);
    }
    GridStyle Look(const QString& rules, int line) {
        const auto row = grid.DataSource()->Clone();
        row->SetAbsolutePosition(line);
        return ApplyColorizeRools(grid, ColourRulesFromText(rules), *row);
    }
};

constexpr int red = 255;
constexpr int green = 65280;

}  // namespace

TEST_F(ColouredRows, LaterRulesWin) {
    const QString rules =
        u"|255|Город|=|Ржев\rBackColor|255|Name|<>|\rForeColor|65280|Paid|=|Да\r"
        u"FontBold|0|City|Начинается с|р\rForeColor|255|Gone|=|\r\rForeColor"_s;
    const GridStyle first = Look(rules, 1);
    EXPECT_EQ(first.foreColor, ToColor(green));
    EXPECT_EQ(first.backColor, ToColor(red));
    EXPECT_EQ(first.bold, true);
    const GridStyle second = Look(rules, 2);
    EXPECT_FALSE(second.foreColor);
    EXPECT_FALSE(second.bold);
    EXPECT_FALSE(Look(u"BackColor|255|ID|>|0\rForeColor|255|ID|>|0"_s, 1).foreColor)
        << "it could not be read";
    EXPECT_EQ(Look(u"|255,4|Город|=|Ржев;Тверь"_s, 2).foreColor, ToColor(red));
}

TEST_F(ColouredRows, ARuleOverAHiddenFieldHasNoEffect) {
    db.SetUser({.id = 7, .role = CDb::userRole.toString()});
    db.SetPermissions({.fields = {{u"tblMain"_s, u"City"_s, Permission::Hidden}}});
    grid.SetTable({.name = u"qdfMain"_s, .baseTable = u"tblMain"_s});
    for (const GridColumn* column : grid.ColumnsInOrder())
        SetColumnPermission(grid, column->DataField(), true);
    const std::pair<QString, bool> cases[] = {
        {u"|255|Город|=|Ржев"_s, false},
        {u"|255|City|<>|"_s, false},
        {u"|255|ID|>|[City]"_s, false},
        {u"|255|Born|<|NOW + LEN([City])"_s, false},
        {u"|255|Name|=|Вера"_s, true},
        {u"|255|ID|=|SELECT MIN(ID) FROM tblMain"_s, true},
        {u"|255|ID|=|SELECT MIN(ID) FROM tblMain WHERE City = 'Ржев'"_s, false},
    };
    for (const auto& [rule, hasEffect] : cases) {
        EXPECT_EQ(Look(rule, 1).foreColor.has_value(), hasEffect) << rule.toStdString();
        const GridColourRules rules(ColourRulesFromText(rule));
        EXPECT_EQ(rules.AreAnyWithheld(grid), !hasEffect) << rule.toStdString();
    }
    db.SetPermissions({});
}

TEST_F(ColouredRows, HostMarksTheRowOfAFloatingEditor) {
    const QString rule = u"BackColor|255|Name|<>|"_s;
    EXPECT_EQ(Look(rule, 1).backColor, ToColor(red));
    grid.SetMarqueeStyle(GridControl::FloatingEditor);
    grid.SetAllowAddNew(false);
    EXPECT_NE(Look(rule, 1).backColor, ToColor(red));
    EXPECT_EQ(Look(rule, 2).backColor, ToColor(red));
    EXPECT_TRUE(Look({}, 1).backColor);
    grid.SetAllowAddNew(true);
    EXPECT_FALSE(Look({}, 1).backColor);
}

TEST_F(ColouredRows, AMainTableHasRulesOfItsOwn) {
    EXPECT_EQ(ColourRulesToText(UsualColourRules(grid)), u"");
    grid.FindColumn(u"City"_s)->SetDataField(u"Favorites"_s);
    grid.FindColumn(u"Paid"_s)->SetDataField(u"Checked"_s);
    EXPECT_EQ(ColourRulesToText(UsualColourRules(grid)),
              u"ForeColor|33023|Город|=|Да\rForeColor|10070188|Paid|=|Нет");
}
