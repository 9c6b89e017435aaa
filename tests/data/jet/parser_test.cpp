/*
 * Feeds statement text through Jet::Tokens and Jet::Parse, and compares the resulting tree as the
 * compact text that Told makes of it. Read and Check carry most of the tests, and Read turns a
 * DbError into text too, so successes and refusals are compared in the same way. Other tests look
 * at the tree itself for the numbers of its literals, or feed in very long and very deep input to
 * hold the parser to its limits.
 */
#include "data/jet/parser.h"

#include "data/dberror.h"
#include "data/jet/told.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct Case {
    QString text;
    // Compared in full by Check, so spacing, order and letter case all count.
    QString told;
};

/// The statement, or the failure.
QString Read(const QString& text) {
    try {
        // The temporary Tokens lives until the end of this full expression, so the tokens are
        // still there while Parse and Told run.
        return Told(Jet::Parse(Jet::Tokens(text)));
    } catch (const DbError& error) {
        // The kind comes first, with a space behind it, so a test can match a prefix such as
        // "syntax " or "noField " without knowing the message.
        return error.KindName() + u' ' + error.Text();
    }
}

// EXPECT_EQ lets the loop go on after a mismatch, so one run shows all the failing cases of a
// list.
void Check(std::initializer_list<Case> cases) {
    for (const auto& [text, told] : cases)
        EXPECT_EQ(Read(text), told) << qPrintable(text) << "\n" << qPrintable(Read(text));
}

}  // namespace

// From loosest to tightest the operators bind as IMP, EQV, XOR, OR, AND, NOT, comparisons, &, +
// and -, MOD, \, * and /, the unary minus, ^. So -2^2 is the negative of 2^2, yet an exponent may
// carry its own minus, as in 2^-1 * 3.
TEST(JetParser, BindsOperatorsAsJetDoes) {
    // A unary plus leaves no node, and "> =" reads as one sign. A run of AND or OR becomes one
    // node with many arguments, while 1 - 2 - 3 nests to the left. NOT LIKE wraps the comparison
    // in a "not" node, but NOT BETWEEN, NOT IN and IS NOT NULL set a flag on their own node.
    const Case cases[] = {
        {u"-2^2"_s, u"(neg (^ 2 2))"_s},
        {u"2^-1 * 3"_s, u"(* (^ 2 (neg 1)) 3)"_s},
        {u"2.5--4"_s, u"(- 2.5d (neg 4))"_s},
        {u"1 - 2 - +3 + 4"_s, u"(+ (- (- 1 2) 3) 4)"_s},
        {u"a & b + c MOD d \\ e * -f"_s, u"(& a (+ b (mod c (\\ d (* e (neg f))))))"_s},
        {u"a & b > =c & d"_s, u"(>= (& a b) (& c d))"_s},
        {u"NOT a = 1 AND b OR c XOR d EQV e IMP f"_s,
         u"(imp (eqv (xor (or (and (not (= a 1)) b) c) d) e) f)"_s},
        {u"a AND b AND (c OR d OR e) AND f"_s, u"(and a b (or c d e) f)"_s},
        {u"a NOT BETWEEN 1 AND 2 + 3 AND b"_s, u"(and (not-between a 1 (+ 2 3)) b)"_s},
        {u"a NOT LIKE 'x' & b OR c IS NOT NULL = True"_s,
         u"(or (not (like a (& 'x' b))) (= (not-null c) true))"_s},
        {u"a IN ('x', -1) AND NOT b NOT IN (SELECT c FROM d)"_s,
         u"(and (in a 'x' (neg 1)) (not (not-in b {select c from d})))"_s},
        {u"NOT EXISTS (SELECT 1) AND Exists = 1"_s,
         u"(and (not (exists {select 1})) (= Exists 1))"_s},
        {u"IIf(IsNull([Q]), NULL, Left$(q, 2)) = #2024-03-05#"_s,
         u"(= IIF(ISNULL(Q) null LEFT(q 2)) #2024-03-05 00:00:00#)"_s},
        {u"(Now()-[Born]) > Date - T.Date"_s, u"(> (- NOW() Born) (- DATE T!Date))"_s},
    };
    for (const auto& [text, told] : cases) {
        // ParseExpression takes a bare expression, which is not a statement. No DbError is caught
        // here, so a refusal ends the test with an exception.
        const QString read = Told(Jet::ParseExpression(Jet::Tokens(text)));
        EXPECT_EQ(read, told) << qPrintable(text) << "\n" << qPrintable(read);
    }
}

// Joins nest to the left unless parentheses say otherwise: "a RIGHT JOIN (b FULL JOIN c ON d) ON e
// JOIN f ON g" is an inner join whose left side is the right join. A dot inside brackets belongs
// to the name, so [T.F] is one column without a qualifier, told as T.F and not T!F.
TEST(JetParser, ReadsQueries) {
    Check({
        {u"SELECT [tblA].*, *, Count(*) N, a+b AS [Sum x], c AS 'd' FROM [tblA];"_s,
         u"{select tblA!* * COUNT(*):N (+ a b):Sum x c:d from tblA}"_s},
        {u"SELECT DISTINCT TOP 5 a FROM t x, u AS y WHERE a\r\n= 1 GROUP BY b, c HAVING Sum(d) > 1 "
         u"ORDER BY 1, VAL(MID(a, 7)) DESC, b ASC"_s,
         u"{distinct top 5 a from (, t:x u:y) where (= a 1) group b c having (> SUM(d) 1) "
         u"order 1 VAL(MID(a 7))- b}"_s},
        {u"SELECT * FROM (a x LEFT JOIN b AS y ON x.I = y.A) INNER JOIN [c d] ON [c d].I = x.C"_s,
         u"{select * from (inner (left a:x b:y (= x!I y!A)) c d (= c d!I x!C))}"_s},
        {u"SELECT * FROM a RIGHT OUTER JOIN (b FULL JOIN c ON d) ON e JOIN f ON g"_s,
         u"{select * from (inner (right a (full b c d) e) f g)}"_s},
        {u"SELECT (SELECT Max(a) FROM b) AS m, (SELECT 1)+1 FROM (SELECT c FROM d) e"_s,
         u"{select {select MAX(a) from b}:m (+ {select 1} 1) from {select c from d}:e}"_s},
        {u"SELECT @@IDENTITY"_s, u"{select identity}"_s},
        {u"SELECT [T.F] FROM [dbo].[t]"_s, u"{select T.F from dbo.t}"_s},
    });
}

// A query has one ORDER BY for the whole union, so a member with its own order, or one that is
// itself a union, is wrapped as "select * from {...}". Merged into the flat list, "a UNION ALL (b
// UNION c)" would drop duplicates among the rows of a as well. Parentheses around a plain member
// simply disappear.
TEST(JetParser, KeepsTheMembersOfAUnionApart) {
    Check({
        {u"SELECT a UNION ALL SELECT b UNION (SELECT c) ORDER BY 1"_s,
         u"{select a union-all select b union select c order 1}"_s},
        {u"((SELECT TOP 1 a FROM t ORDER BY a))"_s, u"{select top 1 a from t order a}"_s},
        {u"(SELECT TOP 1 a FROM t ORDER BY a) UNION ALL (SELECT b UNION SELECT c)"_s,
         u"{select * from {select top 1 a from t order a} union-all "
         u"select * from {select b union select c}}"_s},
        {u"SELECT a IN ((SELECT b) UNION SELECT c) FROM ((SELECT d) UNION (SELECT e)) f"_s,
         u"{select (in a {select b union select c}) from {select d union select e}:f}"_s},
    });
}

// What follows decides the meaning: Left is a column, but Left( starts a function call. Date
// without parentheses is the function DATE, unless a qualifier makes it a column, as in T2.Date.
// In "FROM Check Note" the second word is an alias.
TEST(JetParser, TakesKeywordsForNamesWhereItCan) {
    Check({
        {u"SELECT Year, Type, Count, Number, Index, SUM(Limit), T2.Date, Date, Top FROM Check Note "
         u"WHERE Order = 1 GROUP BY Order ORDER BY Order DESC"_s,
         u"{select Year Type Count Number Index SUM(Limit) T2!Date DATE Top from Check:Note "
         u"where (= Order 1) group Order order Order-}"_s},
        {u"SELECT Left, Left(a, 1) Right FROM Left LEFT JOIN Full ON Group"_s,
         u"{select Left LEFT(a 1):Right from (left Left Full Group)}"_s},
        {u"INSERT INTO Order (Index, Values) VALUES (1, Date)"_s,
         u"insert Order(Index Values) 1 DATE"_s},
        {u"CREATE TABLE Table (Check YESNO, Column INT)"_s,
         u"table Table(Check YESNO, Column INT)"_s},
        {u"ALTER TABLE t DROP Column"_s, u"drop-column t Column"_s},
    });
}

// In SET the first "=" assigns and a later one compares, so "a = b = 1" stores the result of b = 1
// in a. The qualifier of an assigned field is dropped once it is read. An INSERT without a field
// list keeps an empty list, told as "t()".
TEST(JetParser, ReadsChangesOfRows) {
    Check({
        {u"INSERT INTO [t] ([a], b) VALUES ('x', -1)"_s, u"insert t(a b) 'x' (neg 1)"_s},
        {u"INSERT INTO t SELECT * FROM u"_s, u"insert t() {select * from u}"_s},
        {u"INSERT INTO t (a) (SELECT b FROM u)"_s, u"insert t(a) {select b from u}"_s},
        {u"UPDATE t SET a = b = 1, [t].[c]=(SELECT Max(d) FROM u) WHERE ID=3;"_s,
         u"update t a:=(= b 1) c:={select MAX(d) from u} where (= ID 3)"_s},
        {u"DELETE FROM [t] T1 WHERE EXISTS (SELECT * FROM t T2 WHERE T2.a=T1.a)"_s,
         u"delete t:T1 where (exists {select * from t:T2 where (= T2!a T1!a)})"_s},
        {u"DELETE * FROM t"_s, u"delete t"_s},
    });
}

// A PRIMARY KEY on a column marks that column, while one in a CONSTRAINT is listed after the
// table. WITH COMP, a plain NULL and the scale in DECIMAL(18, 4) are accepted but do not show in
// the told form. A view keeps the text of its query with inner blanks and line breaks, less the
// outer blanks and the closing semicolon.
TEST(JetParser, ReadsDefinitions) {
    Check({
        {u"CREATE TABLE [t] (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, [Имя] TEXT(255) "
         u"WITH COMP NOT NULL DEFAULT \"\", [Paid] YESNO NOT NULL DEFAULT 0, Seen DATETIME)"_s,
         u"table t(ID AUTOINCREMENT key, Имя TEXT(255) required default '', "
         u"Paid YESNO required default 0, Seen DATETIME)"_s},
        {u"CREATE TABLE t (a DECIMAL(18, 4) DEFAULT -1.5 UNIQUE, b DATE DEFAULT Now() NULL, "
         u"CONSTRAINT k PRIMARY KEY (a, b))"_s,
         u"table t(a DECIMAL(18) unique default (neg 1.5d), b DATE default NOW()) key a b"_s},
        {u"ALTER TABLE [t] ADD COLUMN [UserID] INTEGER"_s, u"add t UserID INTEGER"_s},
        {u"ALTER TABLE [t] DROP COLUMN [UserID]"_s, u"drop-column t UserID"_s},
        {u"CREATE UNIQUE INDEX [a_b] ON [t] ([a], [b] DESC) WITH IGNORE NULL"_s,
         u"unique index a_b t a b-"_s},
        {u"DROP INDEX i ON t"_s, u"drop-index i t"_s},
        {u"CREATE VIEW [v] AS  SELECT a,  'b;' \r\n FROM t ORDER BY 1 ; "_s,
         u"view v |SELECT a,  'b;' \r\n FROM t ORDER BY 1|"_s},
        {u"DROP VIEW [v]"_s, u"drop-view v"_s},
        {u"DROP TABLE t;"_s, u"drop-table t"_s},
    });
}

// Each reason is a piece of the message that names the construct or quotes the text where reading
// stopped, so the rest of the wording may change without breaking the test.
TEST(JetParser, RefusesByNameWhatItCannotDo) {
    const Case cases[] = {
        {u"TRANSFORM Sum(a) SELECT b FROM t PIVOT c"_s, u"TRANSFORM"_s},
        {u"PARAMETERS p TEXT; SELECT p"_s, u"PARAMETERS"_s},
        {u"SELECT * INTO u FROM t"_s, u"SELECT … INTO"_s},
        {u"SELECT TOP 5 PERCENT a FROM t"_s, u"PERCENT"_s},
        {u"UPDATE a INNER JOIN b ON a.i = b.i SET c = 1"_s, u"UPDATE для нескольких таблиц"_s},
        {u"DELETE FROM a, b"_s, u"DELETE для нескольких таблиц"_s},
        {u"DELETE t.* FROM t"_s, u"DELETE t.*"_s},
        {u"ALTER VIEW v DROP COLUMN a"_s, u"ALTER VIEW"_s},
        {u"ALTER TABLE t ALTER COLUMN a TEXT(5)"_s, u"ALTER COLUMN"_s},
        {u"ALTER TABLE t ADD CONSTRAINT c UNIQUE (a)"_s, u"ADD CONSTRAINT"_s},
        {u"CREATE PROCEDURE p AS SELECT 1"_s, u"CREATE PROCEDURE"_s},
        {u"CREATE INDEX i ON t (a) WITH DISALLOW NULL"_s, u"«DISALLOW NULL»"_s},
        {u"CREATE TABLE t (a GUID)"_s, u"вместо «GUID)» ожидается тип поля «a»"_s},
        {u"CREATE TABLE t (a INT DEFAULT b)"_s, u"DEFAULT"_s},
        {u"SELECT 1; DELETE FROM t"_s, u"после «;» стоит «DELETE FROM t»"_s},
        {u"SELECT a /* b */ FROM t"_s, u"комментарии"_s},
        {u"SELECT a FROM t WHERE b = 'x"_s, u"не закрыта кавычка в начале «'x»"_s},
        {u"SELECT #2025-02-30#"_s, u"нет такой даты: «#2025-02-30#»"_s},
        {u"SELECT a b c FROM t"_s, u"вместо «c FROM t»"_s},
        {u"SELECT a, FROM t"_s, u"вместо «FROM t» ожидается выражение"_s},
        {u"SELECT a FROM t WHERE"_s, u"после «WHERE» ожидается выражение"_s},
        {u"SELECT a FROM t WHERE b IN ()"_s, u"вместо «)» ожидается выражение"_s},
        {u"INSERT INTO t (a, b) VALUES (1)"_s, u"полей в INSERT 2, а значений 1"_s},
        {u"CREATE TABLE [t] ()"_s, u"имя поля"_s},
        {u" "_s, u"пуст"_s},
    };
    for (const auto& [text, reason] : cases) {
        const QString read = Read(text);
        // Both halves are needed: the reason could also turn up in the told form of a statement
        // that was wrongly accepted.
        EXPECT_TRUE(read.startsWith(u"syntax ") && read.contains(reason))
            << qPrintable(text) << "\n"
            << qPrintable(read);
    }
    // Stands apart from the loop because its kind differs: the alias x replaces the name t, so t.a
    // is well formed but names no known field.
    EXPECT_TRUE(Read(u"UPDATE t AS x SET t.a = 1"_s).startsWith(u"noField "));
}

// Numbers run from 0 over the literals that can be bound. TOP 3 is passed over, so 'a' gets 0 and
// 7 gets 1, and the position in ORDER BY 1 gets -1. Counting differently here than where the
// values are collected would bind values to the wrong places.
TEST(JetParser, NumbersBoundLiterals) {
    const Jet::Tokens tokens(u"SELECT TOP 3 'a' FROM t WHERE b = -7 ORDER BY 1"_s);
    const auto query = std::get<Jet::Query>(Jet::Parse(tokens));
    EXPECT_EQ(query.selects[0].items[0].expression.literal, 0);
    // The right side of the comparison is a "neg" node, and the literal is the 7 inside it without
    // the sign.
    EXPECT_EQ(query.selects[0].where->arguments[1].arguments[0].literal, 1);
    EXPECT_EQ(query.orderBy[0].expression.literal, -1);
}

// These runs must not add a level of depth for each link, or 50,000 of them would be refused as
// too complex. A run of minus signs is missing here since it does nest, and the next test expects
// its refusal.
TEST(JetParser, TakesLongRunsFlat) {
    for (const QString& link : {u" OR a = "_s, u" AND a = "_s, u" & "_s, u" + "_s}) {
        // For " OR a = " this gives "a = 1 OR a = 1 ...", while for " & " the right side of the
        // single comparison grows, as in "a = 1 & 1 & 1".
        const QString text = u"SELECT * FROM t WHERE a = 1"_s + (link + u'1').repeated(50'000);
        EXPECT_TRUE(Read(text).startsWith(u'{')) << qPrintable(link);
    }
    const QString list = u"DELETE FROM t WHERE ID IN (1"_s + u",987654"_s.repeated(50'000) + u')';
    EXPECT_TRUE(Read(list).startsWith(u"delete"));
}

// Deep nesting has to end in a tooComplex error, since unbounded recursion would exhaust the stack
// and take the whole process down.
TEST(JetParser, BoundsTheDepthOfEveryForm) {
    // The opening, the core and the closing of a form, the outer two repeated once per level. At
    // two levels "f(" gives f(f(a)), and a form with an empty opening grows to the right, as in a
    // - b - b.
    const std::tuple<QString, QString, QString> forms[] = {
        {u"("_s, u"a"_s, u")"_s},
        {u"-"_s, u"a"_s, u""_s},
        {u"NOT "_s, u"a"_s, u""_s},
        {u"f("_s, u"a"_s, u")"_s},
        {u""_s, u"a"_s, u" - b"_s},
        {u""_s, u"a"_s, u" IS NULL"_s},
        {u"(SELECT "_s, u"a"_s, u")"_s},
        {u"EXISTS (SELECT * FROM (SELECT "_s, u"a"_s, u"))"_s},
        {u"(a - "_s, u"a"_s, u" - b - c - d)"_s},
        {u"((SELECT "_s, u"a"_s, u") UNION SELECT b)"_s},
        {u"(SELECT a FROM "_s, u"a"_s, u" JOIN b ON c JOIN d ON e)"_s},
    };
    for (const auto& [open, inner, close] : forms) {
        const auto nested = [&](int levels) {
            return Read(u"SELECT "_s + open.repeated(levels) + inner + close.repeated(levels));
        };
        // The limit lies somewhere between these two depths: 30 levels must still be read, 20,000
        // must be refused. The message shows one level of the form in place of the huge text.
        EXPECT_TRUE(nested(30).startsWith(u'{')) << qPrintable(open + close);
        EXPECT_TRUE(nested(20'000).startsWith(u"tooComplex")) << qPrintable(open + close);
    }
    // Joins without parentheses nest too, as each one takes all that came before it for its left
    // side.
    const QString joins = u" JOIN t ON a"_s.repeated(20'000);
    EXPECT_TRUE(Read(u"SELECT * FROM t"_s + joins).startsWith(u"tooComplex"));
}
