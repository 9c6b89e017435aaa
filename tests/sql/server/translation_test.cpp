/*
 * Compares statements with the SQL Server text they have to become, and checks which texts count
 * as one single SELECT or one single write. The tables of cases go through Check, which runs a
 * pass over the text, over its own result and over the cut-off beginnings. Translated is the usual
 * pass; Sent adds the step that prepares the translated text for the server. A fixed lookup of
 * field types stands in for a database, so no connection is needed.
 */
#include "sql/server/translation.h"

#include "sql/server/sending.h"
#include "util/values/adotype.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct TranslationCase {
    const char* sql;
    const char* expected = nullptr;  ///< Null when the text stays as it is.
};

// The types decide whether a value is converted before it is joined or cut. Names are compared
// with their letter case, and a pair not listed here gives 0; BirthDate, for example, has no type
// here and is still converted to text in the cases of Mid.
int TypeInTestTables(const QString& table, const QString& field) {
    if (table == u"t" && (field == u"Qty" || field == u"Born"))
        return field == u"Qty" ? Ado::Double : Ado::Date;
    if (table == u"t" && field == u"UpdateNote")
        return Ado::LongVarWChar;
    return table == u"tblPay" && field == u"Total" ? Ado::Double : 0;
}

QString Translated(const QString& sql) {
    return TranslateSqlToSqlServer(sql, TypeInTestTables);
}

// The order matters: ToServerStatement is given text that is already in the server's dialect.
QString Sent(const QString& sql) {
    return ToServerStatement(Translated(sql));
}

/// Also checks that a second pass changes nothing, and that no beginning of the text crashes.
void Check(std::initializer_list<TranslationCase> cases,
           QString (*pass)(const QString&) = Translated) {
    for (const auto& [sql, expected] : cases) {
        const QString text = QString::fromUtf8(sql);
        const QString once = pass(text);
        EXPECT_EQ(once.toStdString(), expected ? expected : sql);
        // What a pass writes must be valid input for it as well. A rule that would convert a value
        // again, or double a quote twice, shows up here.
        EXPECT_EQ(pass(once).toStdString(), once.toStdString()) << "second pass";
        // The beginnings cut literals, brackets and calls in half. Their results are not compared,
        // the calls only have to return; the full length is left out because it has run above.
        for (qsizetype length = 0; length < text.size(); ++length)
            pass(text.first(length));
    }
}

}  // namespace

// The comma and the parenthesis within the literals of IIf must not split or end its arguments,
// and %1 inside a literal must not be filled in like a placeholder. Behind a dot, Now is a column
// and no call.
TEST(ServerTranslation, LiteralsAndBracketedNamesAreNeverRewritten) {
    Check({
        {"UPDATE t SET a = 'R & D, True или нет'"},
        {"UPDATE t SET a = 'q InStr(x', b = '; DELETE FROM tblMain --, z)'"},
        {"INSERT INTO t (a) VALUES ('#2009-01-31# Now() Mid(a, 1) \"x\"  AS y, Date, [!a]')"},
        {"SELECT [R & D], [True], [Val(x)], t.Now FROM t"},
        {"CREATE TABLE t (a INTEGER DEFAULT ' DOUBLE WITH COMP')"},
        {"SELECT IIf(a, 'x, y', ')') FROM t", "SELECT CASE WHEN a THEN 'x, y' ELSE ')' END FROM t"},
        {"SELECT CStr('%1 %2') FROM t", "SELECT CONVERT(VARCHAR, '%1 %2') FROM t"},
    });
}

// Constraint names are unique within a schema on SQL Server, so a key called PrimaryKey takes the
// name of its table: PK_tblX, or [PK_a b] where a blank calls for brackets. Type words change
// where a type is expected, so a column named Currency keeps its name while its type becomes
// MONEY.
TEST(ServerTranslation, TablesGetTheServersTypesAndNamesOfTheirOwn) {
    Check({
        {"CREATE TABLE [tblX] (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, [Name] "
         "TEXT(255) WITH COMP NOT NULL DEFAULT \"\")",
         "CREATE TABLE [tblX] (ID INTEGER IDENTITY CONSTRAINT PK_tblX PRIMARY KEY, [Name] "
         "NVARCHAR(255) NOT NULL DEFAULT '')"},
        {"CREATE TABLE [a b] (ID INT CONSTRAINT PrimaryKey PRIMARY KEY, c YESNO, d LONGBINARY)",
         "CREATE TABLE [a b] (ID INT CONSTRAINT [PK_a b] PRIMARY KEY, c BIT, d IMAGE)"},
        {"ALTER TABLE t ADD COLUMN [v] LONGTEXT", "ALTER TABLE t ADD [v] NVARCHAR(MAX)"},
        {"ALTER TABLE t ADD COLUMN Currency CURRENCY", "ALTER TABLE t ADD Currency MONEY"},
        {"ALTER TABLE t ALTER COLUMN DoubleRoom DOUBLE",
         "ALTER TABLE t ALTER COLUMN DoubleRoom FLOAT"},
    });
    // The brackets come off the table before the parts are joined, otherwise they would end up in
    // the middle of the name.
    EXPECT_EQ(NewDefaultConstraintName(u"[tblA]"_s, u"Price"_s), u"DF_tblA_Price"_s);
}

// SQL Server refuses ORDER BY in a view without TOP, so the order goes there and stays beside TOP
// 5 or in a plain SELECT. A bare * after tblA.* would give the view two columns of one name.
// Parentheses around joins are dropped, but those around a sub-select or a union belong to it and
// stay.
TEST(ServerTranslation, ViewsLoseOnlyTheParenthesesOfJoinsAndAnIdleOrder) {
    Check({
        {"CREATE VIEW v AS SELECT * FROM ((a INNER JOIN b ON a.i = b.i) RIGHT JOIN c ON b.i = c.i)"
         "LEFT JOIN d ON c.i = d.i WHERE (a.i IN (1, 2))",
         "CREATE VIEW v AS SELECT * FROM a INNER JOIN b ON a.i = b.i RIGHT JOIN c ON b.i = c.i "
         "LEFT JOIN d ON c.i = d.i WHERE (a.i IN (1, 2))"},
        {"ALTER VIEW v AS SELECT * FROM ((SELECT i FROM a) AS s LEFT JOIN b ON s.i = b.i)",
         "ALTER VIEW v AS SELECT * FROM (SELECT i FROM a) AS s LEFT JOIN b ON s.i = b.i"},
        {"CREATE VIEW v AS SELECT * FROM ((SELECT i FROM a) UNION (SELECT i FROM b)) AS u"},
        {"CREATE VIEW [qdfY] AS SELECT tblA.*, * FROM tblA ORDER BY tblA.ID",
         "CREATE VIEW [qdfY] AS SELECT tblA.* FROM tblA"},
        {"CREATE VIEW v AS SELECT DISTINCT TOP 5 a FROM t ORDER BY a DESC"},
        {"CREATE VIEW v AS SELECT (SELECT TOP 1 a FROM u ORDER BY a) AS x FROM t WHERE b = 1"},
        {"SELECT a.i, * FROM (a LEFT JOIN b ON a.i = b.i) ORDER BY a.i"},
    });
}

// IIf with IsNull shrinks to ISNULL if the tested field itself is the other result; [Qty]*[Price]
// is another expression and needs a CASE. An unpaired last argument of Switch is dropped. InStr is
// rewritten when it has a start position, which may be the first or the second argument. Mid
// without a length gets the largest INTEGER. UpdateNote is text by the lookup and so is not
// converted, although "date" is part of its name. An unclosed call stays as it was.
TEST(ServerTranslation, FunctionsBecomeTheServers) {
    Check({
        {"SELECT CInt([a]), Int(Int([b]) / 2), Point(c), Val(d), format(e, 'yy')",
         "SELECT CONVERT(INTEGER, [a]), FLOOR(FLOOR([b]) / 2), Point(c), CONVERT(FLOAT, d), "
         "dbo.format(e, 'yy')"},
        {"SELECT CBool([a] > 0)AS b", "SELECT CASE WHEN ([a] > 0) THEN 1 ELSE 0 END AS b"},
        {"SELECT IIf(a, IIf(b, 1, 2), 3)",
         "SELECT CASE WHEN a THEN CASE WHEN b THEN 1 ELSE 2 END ELSE 3 END"},
        {"SELECT Switch([a]=1, 'one', [a]=2, Left(b, 2), odd)",
         "SELECT CASE WHEN [a]=1 THEN 'one' WHEN [a]=2 THEN Left(b, 2) END"},
        {"SELECT IIf(IsNull([Qty]), 0, [Qty]) AS q", "SELECT ISNULL(Qty, 0) AS q"},
        {"SELECT IIf(IsNull(t.[a b]), 0, t.[a b])", "SELECT ISNULL(t.[a b], 0)"},
        {"SELECT IIf(IsNull([Price]), 0, [Qty]*[Price])",
         "SELECT CASE WHEN [Price] IS NULL THEN 0 ELSE [Qty]*[Price] END"},
        {"SELECT InStr(1, [a], 'x'), InStr([a], 2, ' '), InStr(a, 'x')",
         "SELECT CHARINDEX('x', [a], 1), CHARINDEX(' ', [a], 2), InStr(a, 'x')"},
        {"SELECT Mid([Name], 2), Mid([a b], InStr(1, c, ',')), Mid(x, 2, 3)",
         "SELECT SUBSTRING(Name, 2, 2147483647), SUBSTRING([a b], CHARINDEX(',', c, 1), "
         "2147483647), "
         "SUBSTRING(x, 2, 3)"},
        {"SELECT Mid(Now(), 1, 10), Mid(t.[BirthDate], 1, 4), Mid(UpdateNote, 1, 50) FROM t",
         "SELECT SUBSTRING(CONVERT(VARCHAR, GETDATE()), 1, 10), SUBSTRING(CONVERT(VARCHAR, "
         "t.BirthDate), 1, 4), SUBSTRING(UpdateNote, 1, 50) FROM t"},
        {"SELECT Mid(IIf(IsNull([DateAdded]), '', [DateAdded]), 1, 4)",
         "SELECT SUBSTRING(CONVERT(VARCHAR, ISNULL(DateAdded, '')), 1, 4)"},
        {"SELECT Mid(Mid(BirthDate, 2), 1, 4)",
         "SELECT SUBSTRING(SUBSTRING(CONVERT(VARCHAR, BirthDate), 2, 2147483647), 1, 4)"},
        {"SELECT Int(a FROM t"},
    });
}

// With a number or a date on one side, + would calculate instead of joining, so such values are
// converted first; x.Born gets its type through the alias of t. True becomes 1 = 1 where a
// condition stands and 1 where a value does. #5.3.2024# has the day first and #3/5/2024# the
// month, so both mean the fifth of March. In a LIKE pattern [!?] becomes [^?], but the exclamation
// mark behind [[] is outside a set and stays.
TEST(ServerTranslation, OperatorsAndConstantsKeepTheirMeaning) {
    Check({
        {"SELECT [Name] & ': ' & [Qty] & x.Born FROM t AS x",
         "SELECT [Name] + ': ' + CONVERT(VARCHAR, [Qty]) + CONVERT(VARCHAR, x.Born) FROM t AS x"},
        {"UPDATE t SET a = Qty&b", "UPDATE t SET a = CONVERT(VARCHAR, Qty)+b"},
        {"SELECT 'N=' & Count(*) FROM t", "SELECT 'N=' + CONVERT(VARCHAR, Count(*)) FROM t"},
        {"SELECT (Now()-[Born]) AS Age, (Now - 7)",
         "SELECT (CONVERT(INT, GETDATE()) - CONVERT(INT, [Born])) AS Age, (CONVERT(INT, GETDATE()) "
         "- 7)"},
        {"WHERE d IN (#2009-01-31#, #5.3.2024#, #3/5/2024 2:07 PM#)",
         "WHERE d IN ('2009-01-31', '2024-03-05', '2024-03-05 14:07:00')"},
        {"WHERE True AND (False) OR [Done] = True", "WHERE 1 = 1 AND (0 = 1) OR [Done] = 1"},
        {"INSERT INTO t VALUES (True, IIf(a, False, True))",
         "INSERT INTO t VALUES (1, CASE WHEN a THEN 0 ELSE 1 END)"},
        {"WHERE [!a] LIKE '%[!0-9.]%' AND b = '[!x]'",
         "WHERE [!a] LIKE '%[^0-9.]%' AND b = '[!x]'"},
        {"WHERE a LIKE b & '[[]![*][!?]'", "WHERE a LIKE b + '[[]![*][^?]'"},
        {"WHERE [a] = \"x \"\"y\"\"\"", "WHERE [a] = 'x \"y\"'"},
        {"WHERE a = \"it's\""},
        {"SELECT date, t.type, Count(*)  AS n FROM t ORDER BY t.Order",
         "SELECT [Date], t.[Type], Count(*) AS n FROM t ORDER BY t.[Order]"},
    });
}

// T-SQL knows an alias in ORDER BY but not in WHERE or in other columns, so its expression is put
// in there. Parentheses keep the value: c/Cost becomes c/(a*b), as c/a*b would multiply by b. The
// alias Sum does not touch the call Sum(c), and t.Cost is a field of the table. In Sum(Price) AS
// Price the WHERE means the field, and outside a derived table Cost is an ordinary column.
TEST(ServerTranslation, LaterUsesOfAnAliasBecomeItsExpression) {
    Check({
        {"SELECT [tblX].*, ([a]+[b]) AS [Sum], ([Sum]*2) AS [Dbl], Sum(c) FROM [tblX]",
         "SELECT [tblX].*, ([a]+[b]) AS [Sum], (([a]+[b])*2) AS [Dbl], Sum(c) FROM [tblX]"},
        {"SELECT i, a*b AS Cost, c/Cost AS Part FROM t WHERE Part > t.Cost ORDER BY Part DESC",
         "SELECT i, a*b AS Cost, c/(a*b) AS Part FROM t WHERE (c/(a*b)) > t.Cost ORDER BY Part "
         "DESC"},
        {"SELECT i, Left(a, 2) AS Total, (SELECT Max(Total) FROM tblPay), Total FROM t",
         "SELECT i, Left(a, 2) AS Total, (SELECT Max(Total) FROM tblPay), Left(a, 2) FROM t"},
        {"SELECT i, a + b AS ab, ab * 2 FROM t"},
        {"SELECT i, Sum(Price) AS Price FROM t WHERE Price > 0"},
        {"SELECT i FROM (SELECT i, a + b AS Cost FROM t) AS q WHERE Cost > 0"},
    });
}

// Two minus signs in a row would begin a comment, so 2.5--4 gets a blank between them. Literals
// with Cyrillic letters get an N, which keeps the letters whatever the code page. IGNORE NULL
// turns into a filter on the indexed columns, and a DELETE with an alias has to name it before
// FROM.
TEST(ServerTranslation, TheSentTextIsReadByTheServerAsItWasMeant) {
    Check(
        {
            {"SELECT 'A & B -- True' FROM t"},
            {"SELECT 2.5--4 FROM t WHERE a = 1", "SELECT 2.5- -4 FROM t WHERE a = 1"},
            {"WHERE a = \"it's\" OR b LIKE'Ив%'", "WHERE a = 'it''s' OR b LIKE N'Ив%'"},
            {"CREATE UNIQUE INDEX i ON t ([a], b DESC) WITH IGNORE NULL",
             "CREATE UNIQUE INDEX i ON t ([a], b DESC) WHERE [a] IS NOT NULL AND b IS NOT NULL"},
            {"DELETE FROM t a WHERE a.i = 1", "DELETE a FROM t a WHERE a.i = 1"},
            {"DELETE FROM t WHERE i = 1"},
        },
        Sent);
}

// T-SQL needs no semicolon between statements, so SELECT 1 DELETE FROM t is two of them, even when
// 1DELETE is written together. A semicolon at the very end is fine. INTO would create a table, and
// OPENQUERY runs a text that stands in a literal. Quotes inside comments must not make the DELETE
// between them look like part of a literal.
TEST(ServerTranslation, ASelectCarriesNoSecondStatement) {
    for (const char* sql :
         {"SELECT 'DELETE;', [Update] FROM t;", "(SELECT (SELECT 1)) UNION ALL SELECT 2"})
        EXPECT_TRUE(IsSingleSelect(QString::fromUtf8(sql))) << sql;
    for (const char* sql : {"SELECT 1 DELETE FROM t", "SELECT 1DELETE FROM t", "SELECT 1; x",
                            "SELECT * INTO u FROM t", "SELECT 1 SELECT 2", "DROP TABLE t",
                            "SELECT 1 /* ' */ DELETE FROM t /* ' */", "", "SELECT $1DELETE FROM t",
                            "SELECT 1 DEL{x ETE} FROM t", "SELECT 1 a DISABLE TRIGGER ALL ON t",
                            "SELECT * FROM OPENQUERY(s, 'DELETE t')"})
        EXPECT_FALSE(IsSingleSelect(QString::fromUtf8(sql))) << sql;
    // This literal carries its length, so the zero character reaches the function; fromUtf8 as
    // used above would stop at it.
    EXPECT_FALSE(IsSingleSelect(u"SELECT a FROM t WHERE b = 1 \0 AND c = 2"_s));
}

// A SELECT may be the source of an INSERT, a value in parentheses or a part of a UNION. After a
// finished VALUES list or SET list it is a second statement, as is another SET. EXEC is refused as
// a source too.
TEST(ServerTranslation, NorDoesAWrite) {
    for (const char* sql : {"UPDATE t SET a = 'DROP', [Set] = (SELECT 1) % 2 FROM t WHERE b != 1",
                            "INSERT INTO t (a) SELECT 1 UNION SELECT 2",
                            "INSERT INTO t (a) VALUES ((SELECT 1))", "DELETE a FROM t a"})
        EXPECT_TRUE(IsSingleWrite(QString::fromUtf8(sql))) << sql;
    for (const char* sql :
         {"UPDATE t SET a = 1 DELETE FROM u WHERE b = 1", "UPDATE t SET a = 1 SET ROWCOUNT 1",
          "UPDATE t SET a = 1 SELECT 1 WHERE b = 1", "INSERT INTO t (a) VALUES (1) SELECT 1",
          "INSERT INTO t EXEC p", "DELETE FROM t WHERE (a = 1) DROP TABLE u", "DROP TABLE t"})
        EXPECT_FALSE(IsSingleWrite(QString::fromUtf8(sql))) << sql;
}
