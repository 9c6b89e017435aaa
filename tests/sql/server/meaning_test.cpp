/*
 * Checks the translation of SQL written for a database file into text that gives the same answers
 * on SQL Server. Sent translates with the column types of two invented tables, t and u. Check
 * compares the result, translates it a second time and tries the shortened texts. CheckConditions
 * and CheckValues place a fragment behind WHERE or in a column and hand it to Check, so their
 * expected texts hold the fragment alone.
 */
#include "sql/server/meaning.h"

#include "data/jet/parser.h"
#include "sql/server/outline.h"
#include "sql/server/sqlservertexts.h"
#include "util/values/adotype.h"

#include <QHash>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct MeaningCase {
    const char* sql;
    const char* expected = nullptr;  ///< Null when the text stays as it is.
};

// Gives 0 for a pair that is not listed, and the lookup is case-sensitive. Both tables have an ID,
// which the test of ambiguous names relies on.
int TypeInTestTables(const QString& table, const QString& field) {
    static const QHash<QString, int> types = {
        {u"t.ID"_s, Ado::Integer},    {u"t.Qty"_s, Ado::Integer}, {u"t.Price"_s, Ado::Currency},
        {u"t.Name"_s, Ado::VarWChar}, {u"t.Born"_s, Ado::Date},   {u"t.Done"_s, Ado::Boolean},
        {u"t.User"_s, Ado::VarWChar}, {u"u.ID"_s, Ado::Integer},  {u"u.Date"_s, Ado::Date},
        {u"u.Title"_s, Ado::VarWChar}};
    return types.value(table + u'.' + field);
}

QString Sent(const QString& sql) {
    return SqlServerTexts().translate(sql, TypeInTestTables);
}

/// Also checks that a second pass changes nothing, and that no beginning of the text crashes.
void Check(std::initializer_list<MeaningCase> cases, const char* before = "",
           const char* behind = "") {
    for (const auto& [sql, expected] : cases) {
        const QString text = QString::fromUtf8(std::string(before) + sql + behind);
        const QString once = Sent(text);
        EXPECT_EQ(once.toStdString(), std::string(before) + (expected ? expected : sql) + behind);
        EXPECT_EQ(Sent(once).toStdString(), once.toStdString()) << "second pass";
        // Half-typed queries may give any result, so it is ignored. A text of n characters is
        // translated n more times here, so very long inputs are better passed to Sent directly.
        for (qsizetype length = 0; length < text.size(); ++length)
            Sent(text.first(length));
    }
}

void CheckConditions(std::initializer_list<MeaningCase> cases) {
    Check(cases, "SELECT * FROM t WHERE ");
}

/// A view with such a formula must stay readable, or its rows could not be edited any more.
void CheckValues(std::initializer_list<MeaningCase> cases) {
    Check(cases, "SELECT ", " AS x FROM t");
    for (const MeaningCase& each : cases) {
        const QString view = Sent(u"SELECT %1 AS x FROM t"_s.arg(QString::fromUtf8(each.sql)));
        EXPECT_NO_THROW(Jet::Parse(Jet::Tokens(OutlineAsJet(view)))) << each.sql;
    }
}

}  // namespace

TEST(ServerMeaning, YesIsOneAndNoCondition) {
    // Yes is -1 in a file but 1 in a BIT column, so -1 changes only beside a Boolean: Qty = -1
    // stays. The server takes no bare column as a condition, hence the added <> 0.
    CheckConditions({
        {"Done = -1 OR [Done] <> -1 OR Done IN (-1, 0)",
         "Done = 1 OR [Done] <> 1 OR Done IN (1, 0)"},
        {"Done AND NOT (Done) AND True", "Done <> 0 AND NOT (Done) <> 0 AND 1 = 1"},
        {"Done = True OR Done = 'False' OR Qty = -1", "Done = 1 OR Done = 0 OR Qty = -1"},
        {"IsNull(Born) OR Not IsNull([Name])", "Born IS NULL OR Not [Name] IS NULL"},
        {"IIf(Done, 1, 0) = 0", "CASE WHEN Done <> 0 THEN 1 ELSE 0 END = 0"},
        {"Done XOR Qty > 1",
         "CONVERT(BIT, CASE WHEN Done <> 0 THEN 1 ELSE 0 END) <> "
         "CONVERT(BIT, CASE WHEN Qty > 1 THEN 1 ELSE 0 END)"},
    });
    // The server neither sums BIT values nor takes their maximum, so they are converted and
    // negated first: three rows with yes sum to -3. For a yes and a no, MAX sees -1 and 0 and
    // gives 0, which is no, as in a file.
    CheckValues({
        {"Qty > 1", "CONVERT(BIT, CASE WHEN Qty > 1 THEN 1 ELSE 0 END)"},
        {"CBool(Qty)", "CONVERT(BIT, Qty)"},
        {"SUM(Done) - MAX(Done)",
         "SUM(-CONVERT(BIGINT, Done)) - -CONVERT(INT, CONVERT(BIT, MAX(-CONVERT(INT, Done))))"},
    });
}

TEST(ServerMeaning, NumbersAreNotCutAndDoNotEndTheQuery) {
    // The server divides integers without a fraction, 7 / 2 being 3, hence FLOAT; NULLIF turns a
    // division by zero into Null instead of an error. MOD binds more loosely than * in a file but
    // equally on the server, hence the brackets. Adding and subtracting the huge number leaves a
    // FLOAT no room for a fraction and rounds halves to even: 2.5 gives 2, 3.5 gives 4. For Val,
    // '12 rub' becomes '12rub', the first other character after the first one is found at 2 in
    // '2rubx', and the first two characters give 12.
    CheckValues({
        {"Qty / 2", "CONVERT(FLOAT, Qty) / 2"},
        {"Price/Qty", "CONVERT(FLOAT, Price)/NULLIF(Qty, 0)"},
        {"AVG(Qty) + AVG(Price)", "AVG(CONVERT(FLOAT, Qty)) + AVG(Price)"},
        {"1 + Qty * 2 MOD 3", "1 + ((Qty * 2) % 3)"},
        {"Qty \\ ID ^ 2",
         "CONVERT(INT, CONVERT(FLOAT, Qty) / NULLIF(CONVERT(INT, "
         "(POWER(CONVERT(FLOAT, ID), 2) + 6755399441055744E0 - 6755399441055744E0)), 0))"},
        {"Round(Price)", "(CONVERT(FLOAT, Price) + 6755399441055744E0 - 6755399441055744E0)"},
        {"Val(Name)",
         "ISNULL(TRY_CAST(SUBSTRING(REPLACE(Name, ' ', ''), 1, PATINDEX('%[^0-9.]%', "
         "SUBSTRING(REPLACE(Name, ' ', ''), 2, 40) + 'x')) AS FLOAT), 0)"},
    });
    // A text that is no number becomes NULL, so the comparison finds nothing instead of failing.
    // In a text column '1 000,5' is read as 1000.5, and an empty text becomes NULL because the
    // server would cast it to 0.
    CheckConditions({
        {"Price = '1,5' OR ID = 'abc'", "Price = 1.5 OR ID = NULL"},
        {"Name > 5",
         "TRY_CAST(NULLIF(REPLACE(REPLACE(Name, ' ', ''), ',', '.'), '') AS FLOAT) > 5"},
    });
}

TEST(ServerMeaning, TextsSurviveNullAndKeepTheirLetters) {
    // CONCAT treats Null as empty text, like &, while + would make the whole result Null. Without
    // the VARCHAR conversion, CASE would take the number's type and fail on 'нет'. If Name has no
    // space, the position minus one is -1, a length the server refuses, so it is raised to 0.
    CheckValues({
        {"Trim([Name] & ' № ' & Qty)", "LTRIM(RTRIM(CONCAT([Name], N' № ', Qty)))"},
        {"'R & D' & Price", "CONCAT('R & D', FORMAT(Price, '0.####################', 'ru-RU'))"},
        {"CStr(UCase$(Name))", "(UPPER(Name))"},
        {"IIf(Done, Qty, 'нет')", "CASE WHEN Done <> 0 THEN CONVERT(VARCHAR, Qty) ELSE N'нет' END"},
        {"Left(Name, InStr(Name, ' ') - 1)",
         "Left(Name, CASE WHEN CHARINDEX(' ', Name) - 1 < 0 THEN 0 ELSE CHARINDEX(' ', Name) - 1 "
         "END)"},
        {"Nz(Name)", "COALESCE(Name, '')"},
    });
}

TEST(ServerMeaning, DatesAreCountedAndWrittenAsInAFile) {
    // Subtracting two DATETIME values gives another date on the server, so both become FLOAT to
    // yield days. A date minus a plain number works there and stays. In the mask 'mm/q', March
    // gives 100 + 3 = 103, whose last two characters are '03'. A mask that is no literal cannot be
    // translated ahead and goes to dbo.Format.
    CheckValues({
        {"Year(Date()) - Year(Born)",
         "Year(DATEADD(dd, DATEDIFF(dd, 0, GETDATE()), 0)) - Year(Born)"},
        {"(Now - Born)", "((CONVERT(FLOAT, GETDATE()) - CONVERT(FLOAT, Born)))"},
        {"(Now() - 7)", "(CURRENT_TIMESTAMP - 7)"},
        {"'2024-03-05' + 7", "CONVERT(DATETIME, '2024-03-05') + 7"},
        {"DateDiff('yyyy', Born, DateAdd('n', 5, Now))",
         "DATEDIFF(yy, Born, DATEADD(mi, 5, GETDATE()))"},
        {"Format(Born, 'yyyy-MM-dd hh:mm')", "CONVERT(VARCHAR(16), Born, 120)"},
        {"Format(Born, 'mm/q')",
         "(RIGHT(CONVERT(VARCHAR, 100 + DATEPART(mm, Born)), 2) + '/' + "
         "CONVERT(VARCHAR, DATEPART(qq, Born)))"},
        {"Format(Born, Name)", "dbo.Format(Born, Name)"},
    });
    // Typed dates are read day first. LIKE compares with the date as people see it, so a time of
    // midnight is removed. In the last case Date is a column of u, not the function.
    CheckConditions({
        {"Born BETWEEN '5.3.2024' AND #2024-04-01#",
         "Born BETWEEN '2024-03-05 00:00:00' AND '2024-04-01'"},
        {"Born LIKE '%.03.%'",
         "REPLACE(CONVERT(VARCHAR(10), Born, 104) + ' ' + CONVERT(VARCHAR(8), Born, 108), "
         "' 00:00:00', '') LIKE '%.03.%'"},
        {"EXISTS (SELECT 1 FROM u WHERE Date > Born)"},
    });
    // Beside a day, Russian month names stand in the genitive: марта, not март.
    EXPECT_TRUE(Sent(u"SELECT Format(Born, 'd mmmm') FROM t"_s).contains(u"N'марта'"));
}

TEST(ServerMeaning, SubSelectsTakeTheFormsThatTheServerAccepts) {
    // The server refuses ORDER BY in a subselect without TOP, so it is dropped, or moved outward
    // where an outer TOP depends on it. There t.Name loses its table, which is hidden behind
    // Derived1. A subselect used as a value gets TOP 1 to keep its order. Unnamed columns and
    // tables receive names, and a column sorted by twice keeps its first mention.
    Check({
        {"SELECT SUM(Done) FROM (SELECT * FROM t ORDER BY Name) AS q",
         "SELECT SUM(-CONVERT(BIGINT, Done)) AS Expr1000 FROM (SELECT * FROM t) AS q"},
        {"SELECT TOP 9 * FROM (SELECT Name, Qty + 1 FROM t ORDER BY t.Name DESC, 2) WHERE 1 = 1",
         "SELECT TOP 9 * FROM (SELECT Name, Qty + 1 AS Expr1000 FROM t) AS Derived1 WHERE 1 = 1 "
         "ORDER BY [Name] DESC, 2"},
        {"SELECT (SELECT DISTINCT Title FROM u ORDER BY Title) a, (SELECT MAX(ID) FROM u) b",
         "SELECT (SELECT DISTINCT TOP 1 Title FROM u ORDER BY Title) a, (SELECT MAX(ID) FROM u) b"},
        {"SELECT ID FROM t WHERE ID IN (SELECT ID FROM u UNION SELECT 1 ORDER BY 1) "
         "ORDER BY Name, [Name] DESC",
         "SELECT ID FROM t WHERE ID IN (SELECT ID FROM u UNION SELECT 1) ORDER BY Name"},
    });
    // A list of 5001 keys can exhaust the server's query processor, so it becomes a table of
    // values. The nested call checks that the second pass leaves it so.
    const QString keys = u"DELETE FROM t WHERE ID IN (1%1)"_s.arg(u", 2"_s.repeated(5000));
    EXPECT_EQ(Sent(Sent(keys)),
              u"DELETE FROM t WHERE ID IN (SELECT Item FROM (VALUES (1)%1) AS Items(Item))"_s.arg(
                  u", (2)"_s.repeated(5000)));
}

TEST(ServerMeaning, ANameMeansWhatItMeansInAFile) {
    // An ID found in both tables belongs to the one whose columns are selected first, not to the
    // first in FROM: u.*, t.* makes it u.ID. An alias used by another column is replaced by its
    // bracketed formula, since the server knows it only in ORDER BY.
    Check({
        {"SELECT t.*, u.* FROM t INNER JOIN u ON Done WHERE User = Title ORDER BY ID",
         "SELECT t.*, u.* FROM t INNER JOIN u ON Done <> 0 WHERE [User] = Title ORDER BY [t].[ID]"},
        {"SELECT u.*, t.* FROM t, u WHERE ID = 1 ORDER BY [t.ID]",
         "SELECT u.*, t.* FROM t, u WHERE [u].[ID] = 1 ORDER BY [t].[ID]"},
        {"SELECT Qty + 1 AS n, n * 2 AS Twice FROM t ORDER BY n",
         "SELECT Qty + 1 AS n, (Qty + 1) * 2 AS Twice FROM t ORDER BY n"},
        // The record rule on a hidden field must test the field, not the Null shown for it.
        {"SELECT ID, IIf(False, t.Name, Null) AS Name FROM t WHERE Name IS NULL",
         "SELECT ID, CASE WHEN 0 = 1 THEN t.Name ELSE Null END AS Name FROM t "
         "WHERE [t].[Name] IS NULL"},
    });
}

TEST(ServerMeaning, WritesStoreWhatAFileWouldStore) {
    // What is stored depends on the target column: '1,5' stays a text for Name but becomes 1.5 for
    // Price. Unlike in a condition, 'abc' for a number is kept, so the server rejects the write
    // instead of storing Null. Price is rounded before it becomes an INT, which alone would cut
    // the fraction.
    Check({
        {"UPDATE t SET Born = '5.3.2024', Price = '', Qty = 'abc', Name = '1,5' WHERE Done",
         "UPDATE t SET Born = '2024-03-05 00:00:00', Price = NULL, Qty = 'abc', Name = '1,5' "
         "WHERE Done <> 0"},
        {"UPDATE t a SET a.Qty = Price WHERE a.ID = 1",
         "UPDATE [a] SET a.Qty = CONVERT(INT, (CONVERT(FLOAT, Price) + 6755399441055744E0 - "
         "6755399441055744E0)) FROM t a WHERE a.ID = 1"},
        {"INSERT INTO t (Name, [Price]) VALUES ('1,5', '1,5')",
         "INSERT INTO t (Name, [Price]) VALUES ('1,5', 1.5)"},
        {"DELETE * FROM t WHERE Done = -1", "DELETE FROM t WHERE Done = 1"},
    });
}

TEST(ServerMeaning, TheServersOwnFormsStay) {
    Check({
        {"CREATE VIEW v AS SELECT TOP (5) PERCENT Total = Qty + 1, CAST(Qty AS VARCHAR(9)) + N'a' "
         "AS b, ROW_NUMBER() OVER (ORDER BY ID) AS c, COUNT(DISTINCT Name) AS d "
         "FROM dbo.t WITH (NOLOCK) WHERE Name LIKE 'a!%' ESCAPE '!'"},
    });
    EXPECT_NO_THROW(Jet::Parse(Jet::Tokens(OutlineAsJet(
        u"SELECT TOP (100) PERCENT CAST(dbo.t.Qty AS VARCHAR(9)) FROM dbo.t WITH (NOLOCK)"_s))));
    // Nesting this deep must not exhaust the stack; the text comes back untouched.
    const QString deep = u"SELECT "_s + QString(20'000, u'(') + u'1' + QString(20'000, u')');
    EXPECT_EQ(KeepMeaningOnServer(deep, {}), deep);
}

TEST(ServerMeaning, TheWholeTranslationLeavesDataAndConditionsAlone) {
    // The second case splits what looks like a function call over two literals, which must not be
    // read as one. In 2.5--4 a space has to part the signs, because -- starts a comment on the
    // server. A time alone gets the day 1899-12-30, on which a file counts it.
    Check({
        {"UPDATE t SET Name = 'R & D, True или нет'", "UPDATE t SET Name = N'R & D, True или нет'"},
        {"UPDATE t SET Name = 'q InStr(x', [User] = '; DELETE FROM tblMain --, z)'"},
        {"INSERT INTO t (Name) VALUES ('A & B -- True')"},
        {"SELECT * FROM t WHERE Qty = 2.5--4 AND Qty-'-1' => 0 AND Done = True",
         "SELECT * FROM t WHERE Qty = 2.5- -4 AND Qty- -1 >= 0 AND Done = 1"},
        {"UPDATE t SET Born = #14:30#", "UPDATE t SET Born = '1899-12-30 14:30:00'"},
    });
}

TEST(ServerMeaning, NamesThatOnlyTheServerReservesGetBrackets) {
    // Plan, File and User are free names in a file but reserved on the server. Name is not, so it
    // stays bare.
    Check({
        {"SELECT User, Name AS Plan FROM t ORDER BY User, Plan",
         "SELECT [User], Name AS [Plan] FROM t ORDER BY [User], [Plan]"},
        {"CREATE UNIQUE INDEX Plan ON t (Plan)", "CREATE UNIQUE INDEX [Plan] ON t ([Plan])"},
        {"ALTER TABLE t ADD COLUMN File TEXT(9)", "ALTER TABLE t ADD [File] NVARCHAR(9)"},
    });
}
