#include "sql/text/rewriting.h"

#include "clinic.h"
#include "util/text/textcases.h"

#include <stdexcept>

using namespace Qt::StringLiterals;

TEST_F(Clinic, UnusedJoinsGo) {
    const auto from = [this](const QString& sql) {
        return RemoveUnusedJoins(SplitSelectClauses(sql), fieldsOf);
    };
    const QString joins =
        u" FROM (tblMain LEFT JOIN tblCities AS a ON tblMain.CityID = a.ID) LEFT "
        "JOIN tblOrders ON tblOrders.MainID = tblMain.ID"_s;
    const QString onlyCities = u"tblMain LEFT JOIN tblCities AS a ON tblMain.CityID = a.ID"_s;
    const QString onlyOrders = u"tblMain LEFT JOIN tblOrders ON tblOrders.MainID = tblMain.ID"_s;
    const QString both = joins.sliced(6);
    CheckTexts({
        {"both", from(u"SELECT tblMain.*"_s + joins), u"tblMain"_s},
        {"not one that is used by its alias", from(u"SELECT tblMain.*, a.Name AS City"_s + joins),
         onlyCities},
        {"those before one in use go too", from(u"SELECT tblOrders.Price"_s + joins), onlyOrders},
        {"unless its condition needs them",
         from(u"SELECT tblOrders.Price FROM (tblMain LEFT JOIN tblCities AS a ON tblMain.CityID = "
              "a.ID) LEFT JOIN tblOrders ON tblOrders.Phone = a.Name"_s),
         u"(tblMain LEFT JOIN tblCities AS a ON tblMain.CityID = a.ID) LEFT JOIN tblOrders ON "
         "tblOrders.Phone = a.Name"_s},
        {"not one in use elsewhere",
         from(u"SELECT tblMain.*"_s + joins + u" ORDER BY tblOrders.ID"_s), onlyOrders},
        {"a sub-select has tables of its own",
         from(u"SELECT tblMain.ID, (SELECT Max(tblOrders.Price) FROM tblOrders WHERE EXISTS "
              "(SELECT * FROM tblOrders)) AS Top"_s +
              joins),
         u"tblMain"_s},
        {"but may name those around it",
         from(u"SELECT tblMain.ID, (SELECT Max(ID) FROM tblCities WHERE Price > ID) AS Top"_s +
              joins),
         onlyOrders},
        {"a bare field belongs to the first table that has it", from(u"SELECT ID, Name"_s + joins),
         u"tblMain"_s},
        {"and may be of a joined one", from(u"SELECT ID, Price"_s + joins), onlyOrders},
        {"nothing to join to", from(u"SELECT 1 FROM LEFT JOIN"_s), u""_s},
        {"a star takes all", from(u"SELECT *"_s + joins), both},
        {"inner joins decide which rows there are",
         from(
             u"SELECT tblMain.ID FROM tblMain INNER JOIN tblOrders ON tblOrders.MainID = tblMain.ID"_s),
         u"tblMain INNER JOIN tblOrders ON tblOrders.MainID = tblMain.ID"_s},
    });
}

TEST(Rewriting, SubselectsOfAnUpdate) {
    const auto inlined = [](const QString& sql) {
        return InlineSubselects(sql, [](const QString& select) {
            if (select.contains(u"gone"))
                throw std::runtime_error("no such table");
            return QString::number(select.size());
        });
    };
    CheckTexts({
        {"each by its value",
         inlined(
             u"UPDATE t SET a = (SELECT Max(b) FROM u), c = Nz((SELECT d FROM u), 0) WHERE ID = 5"_s),
         u"UPDATE t SET a = 20, c = Nz(15, 0) WHERE ID = 5"_s},
        {"but no set of values and no condition",
         inlined(
             u"UPDATE t SET a = IIf(b IN (SELECT c FROM u), 1, 2) WHERE b = (SELECT c FROM u)"_s),
         u"UPDATE t SET a = IIf(b IN (SELECT c FROM u), 1, 2) WHERE b = (SELECT c FROM u)"_s},
        {"not in literals", inlined(u"UPDATE t SET a = '(SELECT b)'"_s),
         u"UPDATE t SET a = '(SELECT b)'"_s},
        {"not one that is open", inlined(u"UPDATE t SET a = (SELECT b"_s),
         u"UPDATE t SET a = (SELECT b"_s},
        {"not in a SELECT", inlined(u"SELECT (SELECT b)"_s), u"SELECT (SELECT b)"_s},
    });
    EXPECT_THROW(inlined(u"UPDATE t SET a = (SELECT b FROM gone)"_s), std::runtime_error);
}

TEST(Rewriting, LetterCaseOfKeywords) {
    CheckTexts({
        {"raised", UpperCaseSqlKeywords(u"select * from tblA where x is null"_s),
         u"SELECT * FROM tblA WHERE x IS NULL"_s},
        {"mixed ones stay", UpperCaseSqlKeywords(u"Select * From tblA"_s), u"Select * From tblA"_s},
        {"values and names stay",
         UpperCaseSqlKeywords(u"update t set [on order] = 'visit on monday'"_s),
         u"UPDATE t SET [on order] = 'visit on monday'"_s},
        {"lowered", LowerCaseSqlKeywords(u"SELECT [A] FROM [T] WHERE [B] = 1 AND [C] = ' AND '"_s),
         u"select [A] from [T] where [B] = 1 and [C] = ' AND '"_s},
    });
}

TEST(Rewriting, DoubleParentheses) {
    CheckTexts({
        {"one pair is enough", CollapseDoubleParentheses(u"SELECT ((a + b)) AS c FROM t"_s),
         u"SELECT (a + b) AS c FROM t"_s},
        {"of many", CollapseDoubleParentheses(u"((((f(x) + g(y))))) AS z"_s),
         u"(f(x) + g(y)) AS z"_s},
        {"two groups", CollapseDoubleParentheses(u"((a) + (b)) AS c"_s), u"((a) + (b)) AS c"_s},
        {"no column", CollapseDoubleParentheses(u"WHERE ((a))"_s), u"WHERE ((a))"_s},
    });
}

TEST(Rewriting, FreeAlias) {
    CheckTexts({
        {"the first", GetFreeTableAlias(u"SELECT tblMain.Name FROM tblMain WHERE x = ' a.'"_s),
         u"a"_s},
        {"between others", GetFreeTableAlias(u"SELECT Nz(a.x), C.y"_s), u"b"_s},
        {"none", GetFreeTableAlias(u"a b c d e f g h i j k"_s), u""_s},
    });
}
