/*
 * Checks how a statement is taken apart: into its clauses, its source table, its condition, the
 * tables of its FROM and the operator at either end of a text. The helpers Split and Tables
 * flatten the results to one line, so that a case is a plain comparison of texts. Much of the
 * input hides keywords, commas and table names in literals, bracketed names and sub-selects, where
 * they must not count.
 */
#include "sql/text/clauses.h"

#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

namespace {

/// The clauses that are there, one behind the other.
QString Split(const QString& sql) {
    // The unions come before the order because a last ORDER BY belongs to the whole union.
    const SelectClauses select = SplitSelectClauses(sql);
    QStringList clauses{select.quantifier, select.selectList, select.from,   select.where,
                        select.groupBy,    select.having,     select.unions, select.orderBy};
    // A null string equals an empty one, so this removes clauses that are empty as well. The
    // joined text therefore does not tell which clause is absent, only which texts are left.
    clauses.removeAll(QString());
    return clauses.join(u" | "_s);
}

QString Tables(const QString& sql) {
    QStringList tables;
    for (const JoinedTable& table : GetJoinedTables(sql))
        tables += table.alias.isEmpty() ? table.table : table.table + u' ' + table.alias;
    return tables.join(u", "_s);
}

}  // namespace

TEST(Clauses, OfASelect) {
    // Brackets go where the name can do without them: a blank, a reserved word like Order or a
    // leading digit keeps them. In where[a]and[b] they also parted the words, so blanks have to
    // replace them. Line breaks shrink to one blank outside literals, but ' FROM  x\n' keeps its
    // own.
    CheckTexts({
        {"plain names lose their brackets",
         Split(u"SELECT [tblA].[Name], [tblA].[ID] FROM [tblA] WHERE [tblA].[ID]=5 "
               "ORDER BY [tblA].[Name];"_s),
         u"tblA.Name, tblA.ID | tblA | tblA.ID = 5 | tblA.Name"_s},
        {"others need them", Split(u"SELECT [Дата рожд], [Order], [1a] FROM [t]"_s),
         u"[Дата рожд], [Order], [1a] | t"_s},
        {"brackets that kept words apart", Split(u"select a from t where[a]and[b]"_s),
         u"a | t | a and b"_s},
        {"several lines", Split(u"SELECT a,\r\n  b\rFROM t\nWHERE a >\n= 1"_s),
         u"a, b | t | a > = 1"_s},
        {"references that wait for their values",
         Split(u"SELECT a FROM t WHERE ID= <tblMain>.<ID>"_s), u"a | t | ID= <tblMain>.<ID>"_s},
        {"all of them",
         Split(u"SELECT DISTINCT TOP 5 a FROM t WHERE b GROUP BY c HAVING d ORDER BY e"_s),
         u"DISTINCT TOP 5 | a | t | b | c | d | e"_s},
        {"a union", Split(u"(SELECT a FROM t UNION ALL SELECT b FROM u WHERE c ORDER BY 1)"_s),
         u"a | t | UNION ALL SELECT b FROM u WHERE c | 1"_s},
        {"keywords of a sub-select",
         Split(u"SELECT (SELECT x FROM u WHERE y) AS z FROM t WHERE ID IN (SELECT b FROM c)"_s),
         u"(SELECT x FROM u WHERE y) AS z | t | ID IN (SELECT b FROM c)"_s},
        {"keywords in literals and names",
         Split(u"SELECT ' FROM  x\n', [a WHERE b], t.Where FROM t WHERE c LIKE '[А-Я]%'"_s),
         u"' FROM  x\n', [a WHERE b], t.Where | t | c LIKE '[А-Я]%'"_s},
        {"no SELECT", Split(u"tblMain"_s), u""_s},
    });
}

TEST(Clauses, MakeTheirTextAgain) {
    // The text is already written the way the splitting writes it, with single blanks and no
    // needless brackets; otherwise it could not come back the same.
    const QString sql =
        u"SELECT DISTINCT a, b * 2 AS c FROM t WHERE a = 1 GROUP BY a HAVING b > 1 "
        "UNION SELECT d, e FROM u ORDER BY 1"_s;
    EXPECT_EQ(SplitSelectClauses(sql).ToText(), sql);
}

TEST(Clauses, SourceTable) {
    // The first table of the outer FROM counts, given by its own name and not its alias. If that
    // FROM begins with a sub-select, the search goes on inside it, but a sub-select among the
    // columns is passed over. The row "none" joins five results, so each of them has to be empty.
    CheckTexts({
        {"in brackets", GetSqlSourceTable(u"SELECT * FROM [tblMain] WHERE ID = 1"_s), u"tblMain"_s},
        {"with a semicolon", GetSqlSourceTable(u"select * from tblMain;"_s), u"tblMain"_s},
        {"with blanks", GetSqlSourceTable(u"SELECT * FROM [Мои записи] a"_s), u"Мои записи"_s},
        {"of joined ones",
         GetSqlSourceTable(
             u"SELECT a.*, b.Name FROM (tblA AS a LEFT JOIN tblB AS b ON a.BID = b.ID)"_s),
         u"tblA"_s},
        {"of a list", GetSqlSourceTable(u"SELECT * FROM Orders, Customers"_s), u"Orders"_s},
        {"not the one of a column",
         GetSqlSourceTable(u"SELECT (SELECT Count(*) FROM tblVisits) AS N FROM tblPatients"_s),
         u"tblPatients"_s},
        {"of a sub-select", GetSqlSourceTable(u"SELECT * FROM (SELECT * FROM tblX) AS q"_s),
         u"tblX"_s},
        {"of an UPDATE", GetSqlSourceTable(u"UPDATE [tblX] SET A = 1"_s), u"tblX"_s},
        {"of a DELETE", GetSqlSourceTable(u"DELETE FROM tblX WHERE ID = 3"_s), u"tblX"_s},
        {"none",
         GetSqlSourceTable(u""_s) + GetSqlSourceTable(u"tblX"_s) + GetSqlSourceTable(u"UPDATE"_s) +
             GetSqlSourceTable(u"INSERT INTO tblX VALUES (1)"_s) +
             GetSqlSourceTable(u"SELECT 1 FROM ("_s),
         u""_s},
    });
}

TEST(Clauses, WhereCondition) {
    // Unlike the clauses above, the condition keeps its brackets and spacing, so [a]='...' comes
    // back as typed. The closing semicolon is no part of it.
    CheckTexts({
        {"not that of a sub-select",
         GetSqlWhereCondition(u"SELECT * FROM t WHERE a = 1 AND b IN (SELECT x FROM y WHERE z = 2) "
                              "ORDER BY a"_s),
         u"a = 1 AND b IN (SELECT x FROM y WHERE z = 2)"_s},
        {"as written", GetSqlWhereCondition(u"DELETE FROM t WHERE [a]='%[0-9] WHERE';"_s),
         u"[a]='%[0-9] WHERE'"_s},
        {"none", GetSqlWhereCondition(u"UPDATE t SET a = ' WHERE b'"_s), u""_s},
    });
}

TEST(Clauses, TablesOfTheFrom) {
    const QString joined =
        u"SELECT * FROM (tblA a LEFT JOIN tblB AS b ON (a.ID = b.AID)) INNER JOIN [tblC] ON "
        "Nz(tblC.ID, 0) = a.CID, tblD"_s;
    EXPECT_EQ(Tables(joined), u"tblA a, tblB b, tblC, tblD"_s);
    // The comma inside Nz(...) belongs to the call and must not end the condition, while the one
    // after a.CID begins the next table. Index 2 is tblC, counted from zero.
    EXPECT_EQ(GetJoinedTables(joined)[2].on, u"Nz(tblC.ID, 0) = a.CID"_s);
    // The owner dbo is cut off, and a sub-select is not listed as a table.
    EXPECT_EQ(Tables(u"SELECT * FROM dbo.tblA, (SELECT * FROM tblB) AS q"_s), u"tblA"_s);

    // Neither the prefix of a column nor a name within a literal makes a table, but tblB in
    // parentheses does.
    EXPECT_EQ(GetSqlTableNames(u"SELECT qdfA.tblX FROM [tblA] JOIN (tblB) ON tblA.ID = tblB.ID "
                               "WHERE a = ' tblC '"_s),
              (QStringList{u"tblA"_s, u"tblB"_s}));
}

TEST(Clauses, Comparisons) {
    // The operator comes back as it was typed, "like" in small letters, and >= is read whole and
    // not as >. Blanks around it are skipped at either end.
    CheckTexts({
        {"with a blank", GetConditionOperator(u" <= 5"_s), u"<="_s},
        {"without one", GetConditionOperator(u">=10"_s), u">="_s},
        {"a word", GetConditionOperator(u"like 'A*'"_s), u"like"_s},
        {"a field first", GetConditionOperator(u"Name = 1"_s), u""_s},
        {"at the end", GetTrailingOperator(u"SELECT * FROM tblA WHERE Field1>="_s), u">="_s},
        {"a word at the end", GetTrailingOperator(u"SELECT * FROM tblA WHERE Name LIKE "_s),
         u"LIKE"_s},
        {"none at the end", GetTrailingOperator(u"SELECT * FROM tblA WHERE Name"_s), u""_s},
        {"an empty text", GetTrailingOperator(u""_s), u""_s},
    });
}
