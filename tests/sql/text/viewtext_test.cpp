#include "sql/text/viewtext.h"

#include "clinic.h"
#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST(ViewText, Normalized) {
    CheckTexts({
        {"on one line", NormalizeViewSql(u" SELECT [a]*[b],\r\n\t\tt.* \nFROM t ; "_s),
         u"SELECT [a] * [b], t.* FROM t"_s},
        {"operators", NormalizeViewSql(u"SELECT (a+b)/2, Count(*), -1*c FROM t"_s),
         u"SELECT (a + b) / 2, Count(*), -1 * c FROM t"_s},
        {"literals",
         NormalizeViewSql(u"SELECT Format(a, 'dd/MM/yyyy'), '  ' WHERE b LIKE '[А-Я]%'"_s),
         u"SELECT Format(a, 'dd/MM/yyyy'), '  ' WHERE b LIKE '[А-Я]%'"_s},
    });
}

namespace {

struct RemovedField : Clinic {
    /// The view without the field, which must open once the field is gone.
    QString Without(const QString& table, const QString& field, const QString& view) {
        connection.Describe(view);
        const QString rest = RemoveFieldFromSelect(view, table, field, fieldsOf);
        Transaction dropped(connection);
        connection.Execute(u"ALTER TABLE %1 DROP COLUMN %2"_s.arg(table, field));
        if (!rest.isEmpty()) {
            EXPECT_NO_THROW(connection.Describe(rest)) << rest.toStdString();
        }
        return rest;
    }
};

}  // namespace

TEST_F(RemovedField, LeavesAViewThatOpens) {
    const QString orders = u" FROM tblMain LEFT JOIN tblOrders o ON o.MainID = tblMain.ID"_s;
    const QString cities = u" FROM tblMain LEFT JOIN tblCities AS a ON tblMain.CityID = a.ID"_s;
    CheckTexts({
        {"plain fields",
         Without(u"tblMain"_s, u"Phone"_s,
                 u"SELECT ID, [Phone], tblMain.Phone AS P, Name FROM tblMain ORDER BY Phone"_s),
         u"SELECT ID, Name FROM tblMain"_s},
        {"the same name in another table stays",
         Without(u"tblOrders"_s, u"Phone"_s,
                 u"SELECT tblMain.Phone AS PhoneCalc, o.Phone AS Other, o.Price"_s + orders),
         u"SELECT tblMain.Phone AS PhoneCalc, o.Price"_s + orders},
        {"with the join that only it needed",
         Without(u"tblOrders"_s, u"Phone"_s, u"SELECT tblMain.ID, o.Phone"_s + orders),
         u"SELECT tblMain.ID FROM tblMain"_s},
        {"a joined text keeps the rest",
         Without(u"tblMain"_s, u"Phone"_s,
                 u"SELECT (Name & ', ' & Phone) AS C, Name & Phone & '.' AS D FROM tblMain"_s),
         u"SELECT (Name & ', ') AS C, Name & '.' AS D FROM tblMain"_s},
        {"unless it begins with the field",
         Without(u"tblMain"_s, u"Phone"_s, u"SELECT ID, Phone & Name AS C FROM tblMain"_s),
         u"SELECT ID FROM tblMain"_s},
        {"columns calculated from a calculated one",
         Without(
             u"tblOrders"_s, u"Qty"_s,
             u"SELECT ID, VatCalc * 2 AS XCalc, Price * Qty AS SumCalc, SumCalc / 5 AS VatCalc FROM tblOrders"_s),
         u"SELECT ID FROM tblOrders"_s},
        {"a foreign key with what it brought",
         Without(u"tblMain"_s, u"CityID"_s,
                 u"SELECT tblMain.ID, tblMain.CityID, a.Name AS City"_s + cities),
         u"SELECT tblMain.ID FROM tblMain"_s},
        {"whose join stands before others",
         Without(u"tblMain"_s, u"CityID"_s,
                 u"SELECT tblMain.ID, a.Name AS City, o.Price, p.Qty FROM ((tblMain LEFT JOIN "
                 "tblCities AS a ON tblMain.CityID = a.ID) LEFT JOIN tblOrders AS o ON o.MainID = "
                 "tblMain.ID) LEFT JOIN tblOrders AS p ON p.ID = o.ID"_s),
         u"SELECT tblMain.ID, o.Price, p.Qty FROM (tblMain LEFT JOIN tblOrders AS o ON o.MainID = "
         "tblMain.ID) LEFT JOIN tblOrders AS p ON p.ID = o.ID"_s},
        {"a sub-select's own field of that name",
         Without(
             u"tblMain"_s, u"Name"_s,
             u"SELECT ID, (SELECT Name FROM tblCities WHERE ID = CityID) AS City, Name FROM tblMain"_s),
         u"SELECT ID, (SELECT Name FROM tblCities WHERE ID = CityID) AS City FROM tblMain"_s},
        {"groups",
         Without(u"tblMain"_s, u"Phone"_s,
                 u"SELECT Name, Phone, Count(*) AS N FROM tblMain GROUP BY Name, Phone"_s),
         u"SELECT Name, Count(*) AS N FROM tblMain GROUP BY Name"_s},
        {"a view that does not use it comes back as written",
         Without(u"tblMain"_s, u"Phone"_s, u"SELECT  [tblMain].*  FROM tblMain ORDER BY Name"_s),
         u"SELECT  [tblMain].*  FROM tblMain ORDER BY Name"_s},
        {"nothing to show", Without(u"tblMain"_s, u"Phone"_s, u"SELECT Phone FROM tblMain"_s),
         u""_s},
    });
}

TEST_F(Clinic, AViewsOwnColumnGoes) {
    const QString view =
        u"SELECT tblMain.ID, Name & '!' AS AgeCalc, AgeCalc & Phone AS TextCalc, Phone "
        "FROM tblMain"_s;
    CheckTexts({
        {"with what is made from it", RemoveFieldFromSelect(view, u""_s, u"AgeCalc"_s, fieldsOf),
         u"SELECT tblMain.ID, Phone FROM tblMain"_s},
        {"but the table keeps its field", RemoveFieldFromSelect(view, u""_s, u"Phone"_s, fieldsOf),
         u"SELECT tblMain.ID, Name & '!' AS AgeCalc, AgeCalc & Phone AS TextCalc FROM tblMain"_s},
    });
}

TEST(ViewText, AnotherFormula) {
    const QString view = u"SELECT ID, ([a]+[b]) AS SumCalc FROM t ORDER BY ID"_s;
    CheckTexts({
        {"in its brackets", ReplaceFormulaInSelect(view, u"sumcalc"_s, u"a + b"_s, u"[a]*2"_s),
         u"SELECT ID, (a * 2) AS SumCalc FROM t ORDER BY ID"_s},
        {"only in place of the old one", ReplaceFormulaInSelect(view, u"SumCalc"_s, u"a"_s, u"b"_s),
         view},
        {"only in that column", ReplaceFormulaInSelect(view, u"ID"_s, u"ID"_s, u"b"_s), view},
    });
}
