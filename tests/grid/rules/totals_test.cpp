#include "grid/rules/totals.h"

#include "db/messagelog.h"
#include "grid/shownrows.h"

using namespace Qt::StringLiterals;

namespace {

struct ShownTotals : ShownRows {
    ShownTotals() {
        db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN [Full Price] CURRENCY"_s);
        table.identity = {.name = u"tblMain"_s, .baseTable = u"tblMain"_s};
        Add(u"Name, City, [Full Price], Paid, Born"_s,
            {u"'Вера', 'Ржев', 1000.5, 1, #2024-03-05#"_s, u"'Анна', 'Ржев', 234, 1, NULL"_s,
             u"'Борис', 'Тверь', 99, 0, #2020-01-01#"_s});
    }
    QString Footer(const QString& field) {
        return grid.FindColumn(field)->FooterText().replace(QChar::Nbsp, u' ');
    }
    void Refresh(const QString& totals) { RefreshTotals(grid, TotalsFromText(totals), view); }
    QString Line(const QString& totals, const QString& sql = {}) {
        return GetTotalsLine(grid, TotalsFromText(totals), view, sql).replace(QChar::Nbsp, u' ');
    }
};

}  // namespace

TEST_F(ShownTotals, CountTheRowsThatAreShown) {
    Show(u"SELECT * FROM tblMain WHERE City = 'Ржев' OR City = ' FROM x WHERE ' ORDER BY Name"_s);
    grid.FindColumn(u"Full Price"_s)->SetCaption(u"Цена"_s);
    Refresh(
        u"Цена|Сумма\rЦена|Среднее арифметическое\rFull Price|Общее количество\r"
        u"Name|Минимальное значение\rPaid|Сумма\rPaid|Минимальное "
        u"значение\rCity|<Формула...>\rGone|Сумма\r"
        u"Born|Максимальное значение"_s);
    EXPECT_EQ(Footer(u"Full Price"_s), u"1 234,50\r617,25\r2");
    EXPECT_EQ(Footer(u"Name"_s), u"Анна");
    EXPECT_EQ(Footer(u"Paid"_s), u"2\r1");
    EXPECT_EQ(Footer(u"City"_s), u"");
    EXPECT_EQ(Footer(u"Born"_s), u"05.03.2024");
    EXPECT_TRUE(grid.ColumnFooters());

    Show(u"SELECT TOP 1 * FROM tblMain ORDER BY [Full Price]"_s);
    Refresh(u"Цена|Сумма"_s);
    EXPECT_EQ(Footer(u"Full Price"_s), u"99");
    EXPECT_EQ(Footer(u"Name"_s), u"");
    Show(u"SELECT * FROM tblMain WHERE ID = 0"_s);
    Refresh(u"Цена|Сумма\rName|Минимальное значение"_s);
    EXPECT_EQ(Footer(u"Full Price"_s), u"0");
    EXPECT_EQ(Footer(u"Name"_s), u"");
    Refresh({});
    EXPECT_FALSE(grid.ColumnFooters());
}

TEST_F(ShownTotals, TellNoHiddenFieldByTheirFormula) {
    Show(u"SELECT * FROM tblMain"_s);
    grid.FindColumn(u"Full Price"_s)->SetCaption(u"Цена"_s);
    db.SetUser({.id = 7, .role = u"Врач"_s});
    db.SetPermissions(PermissionRules::FromText(u"tblMain|Full Price|NO"_s, {}));
    for (const QString& formula :
         {u"'средняя ' & AVG([Full Price])"_s, u"[Цена] * 2"_s, u"[Full Price_Footer]"_s,
          u"COUNT(ID) + MAX([Full Price])"_s, u"SELECT SUM([Full Price]) FROM tblMain"_s,
          u"'средняя ' & (SELECT AVG(m.[Full Price]) FROM tblMain m)"_s}) {
        Refresh(u"City|Формула: "_s + formula);
        EXPECT_EQ(Footer(u"City"_s), QString()) << qPrintable(formula);
    }
    Refresh(u"City|Формула: COUNT(ID) & ' Full Price'"_s);
    EXPECT_EQ(Footer(u"City"_s), u"3 Full Price");
    db.SetPermissions({});
}

TEST_F(ShownTotals, TakeTheFormatOfTheirColumn) {
    Show(u"SELECT * FROM tblMain"_s);
    GridColumn& price = *grid.FindColumn(u"Full Price"_s);
    price.SetNumberFormat(u"Currency"_s);
    grid.FindColumn(u"Born"_s)->SetNumberFormat(u"yyyy"_s);
    Refresh(
        u"Full Price|Сумма\rFull Price|Общее количество\rBorn|Минимальное значение\r"
        u"Born|Общее количество"_s);
    EXPECT_EQ(Footer(u"Full Price"_s), u"1 333,50р.\r3") << "the count is no money";
    EXPECT_EQ(Footer(u"Born"_s), u"2020\r2");

    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 2"_s);
    db.Con().Execute(u"UPDATE tblMain SET [Full Price] = 99.01 WHERE ID = 3"_s);
    price.SetNumberFormat(u"General Number"_s);
    Refresh(u"Full Price|Среднее арифметическое"_s);
    EXPECT_EQ(Footer(u"Full Price"_s), u"549,76") << "no tail of digits";
}

TEST_F(ShownTotals, EvaluateFormulas) {
    MessageLog told;
    Show(u"SELECT * FROM tblMain WHERE City = 'Ржев'"_s);
    Refresh(
        u"Full Price|Сумма\rCity|Общее количество\r"
        u"ID|Формула: SUM([Full Price]) / COUNT(ID) + 1\r"
        u"NameCalc|Формула: 1\r"
        u"Born|FORMULA: [Full Price_Footer] - [City_Footer]\r"
        u"Name|Формула: SELECT COUNT(*) FROM tblMain"_s);
    EXPECT_EQ(Footer(u"ID"_s), u"618,25");
    EXPECT_EQ(Footer(u"Born"_s), u"1 232,50");
    EXPECT_EQ(Footer(u"Name"_s), u"3") << "a whole query says itself what it counts";

    // One that fails takes no other along.
    Refresh(u"Full Price|Сумма\rID|Формула: SUM(Gone)"_s);
    EXPECT_EQ(Footer(u"Full Price"_s), u"1 234,50");
    EXPECT_EQ(Footer(u"ID"_s), u"");
    EXPECT_TRUE(told.statuses.join(u'|').contains(u"ОШИБКА В ИТОГАХ: "));
}

TEST_F(ShownTotals, TakeTheLastRowAndNotTheCurrentOne) {
    Show(u"SELECT * FROM tblMain"_s);
    Refresh(u"Full Price|Формула: LAST([Full Price])\rFull Price|Формула: First([Full Price])"_s);
    EXPECT_EQ(Footer(u"Full Price"_s), u"99\r1 000,50");
}

TEST_F(ShownTotals, GiveFormulasTheirNumbersAndNotTheirLooks) {
    db.Con().Execute(u"UPDATE tblMain SET [Full Price] = -3 WHERE ID = 1"_s);
    Show(u"SELECT * FROM tblMain WHERE ID < 3 ORDER BY ID"_s);
    grid.FindColumn(u"Full Price"_s)->SetNumberFormat(u"Currency"_s);
    const QString totals =
        u"Full Price|Сумма\rFull Price|Минимальное значение\rID|Среднее арифметическое\r"
        u"Born|Общее количество\rName|Формула: "_s;
    const std::pair<QString, QString> cases[] = {
        {u"[Full Price_Footer] * 2"_s, u"462"_s}, {u"[ID_Footer] * 2"_s, u"3"_s},
        {u"[Born_Footer] + 1"_s, u"2"_s},         {u"[Full Price] ^ 2"_s, u"9"_s},
        {u"-[Full Price]^2"_s, u"-9"_s},
    };
    for (const auto& [formula, result] : cases) {
        Refresh(totals + formula);
        EXPECT_EQ(Footer(u"Name"_s), result) << qPrintable(formula);
    }
}

TEST_F(ShownTotals, StandInOneLineForDocuments) {
    Show(u"SELECT * FROM tblMain"_s);
    const QString totals =
        u"Full Price|Сумма\rName|Общее количество\rFull Price|Максимальное "
        u"значение"_s;
    EXPECT_EQ(Line(totals), u"Full Price=1 333,50\r1 000,50~Name=3");
    EXPECT_EQ(Line(totals, u"SELECT * FROM tblMain WHERE ID = 3 ORDER BY ID"_s),
              u"Full Price=99\r99~Name=1");
    EXPECT_EQ(Line({}), u"");

    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    db.SetPermissions({.fields = {{u"tblMain"_s, u"Full Price"_s, Permission::Hidden}}});
    EXPECT_EQ(Line(totals), u"Name=3");
    db.SetPermissions({});
}
