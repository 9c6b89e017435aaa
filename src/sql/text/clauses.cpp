/*
 * Takes statements apart into clauses, tables and comparison signs by walking over their tokens.
 * `FindClauses` gives the ranges, and the functions here turn them into text or table names. A
 * loop that moves with `Next` passes over a bracketed group as a whole, while one that counts up
 * goes into it, and this decides whether nested selects are seen. `SplitSelectClauses` and
 * `ToText` are counterparts and must agree on which clauses carry their own keywords.
 */
#include "sql/text/clauses.h"

#include "sql/text/sqltext.h"

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;
using Jet::Token;

namespace {

/// Returns the range of DISTINCT, ALL and TOP n at the beginning of a select list.
TokenRange QuantifierOf(const SqlText& text, TokenRange select) {
    // `IsWord` adds 1 when the word is there and 0 otherwise, so the range grows only over words
    // that were found.
    TokenRange quantifier{select.begin, select.begin};
    for (QStringView word : {u"DISTINCT", u"DISTINCTROW", u"ALL"})
        quantifier.end += text.IsWord(quantifier.end, word);
    if (!text.IsWord(quantifier.end, u"TOP"))
        return quantifier;
    // A server's views may have "TOP (100) PERCENT".
    const size_t count = quantifier.end + 1;
    // A TOP without a number or bracket behind it is not counted as a quantifier and stays in the
    // select list.
    if (text[count].kind == Token::Kind::Whole || text.IsSymbol(count, u"(")) {
        quantifier.end = text.Next(count);
        quantifier.end += text.IsSymbol(count, u"(") && text.IsWord(quantifier.end, u"PERCENT");
    }
    return quantifier;
}

/// Returns whether the condition of a join ends before this token.
bool EndsCondition(const SqlText& text, size_t index) {
    // The closing bracket matters for nested joins, where it ends the inner join and its
    // condition.
    return text.JoinLength(index) > 0 || text.IsSymbol(index, u",") || text.IsSymbol(index, u")");
}

/// Reads a table such as "dbo.tblA AS a ON ..", of which only the name is required, and moves
/// `index` behind it.
JoinedTable ReadTable(const SqlText& text, size_t& index, size_t end) {
    JoinedTable table{.table = text.Value(index++)};
    // Each further part replaces the one before, so "dbo.tblA" leaves "tblA".
    for (; text.IsSymbol(index, u".") && index + 1 < end; index += 2)
        table.table = text.Value(index + 1);
    index += text.IsWord(index, u"AS");
    // AS is optional, so any name here is the alias, unless it is ON or begins the next join.
    if (index < end && text[index].IsName() && !text.IsWord(index, u"ON") &&
        text.JoinLength(index) == 0)
        table.alias = text.Value(index++);
    if (text.IsWord(index, u"ON")) {
        // Braces are evaluated from left to right, so both ends start at the token after ON. The
        // loop then moves the end, and `Next` keeps commas within a function call from ending the
        // condition.
        TokenRange on{++index, index};
        while (index < end && !EndsCondition(text, index))
            on.end = index = text.Next(index);
        table.on = text.OneLine(on);
    }
    return table;
}

std::vector<JoinedTable> ReadTables(const SqlText& text, TokenRange from) {
    std::vector<JoinedTable> tables;
    // A name counts as a table only at the start and after JOIN or a comma. Other names, such as
    // the alias of a subselect, are passed over.
    bool tableExpected = true;
    for (size_t i = from.begin; i < from.end;) {
        if (tableExpected && text[i].IsName()) {
            tables.push_back(ReadTable(text, i, from.end));
            tableExpected = false;
        } else if (tableExpected && text.IsSymbol(i, u"(") && !text.IsSubselect(i)) {
            // Brackets around joins are entered, so both tables of "(tblA INNER JOIN tblB ON ..)"
            // are found. A subselect falls through to the last branch and is skipped with its
            // tables.
            ++i;
        } else {
            tableExpected = text.IsWord(i, u"JOIN") || text.IsSymbol(i, u",");
            i = text.Next(i);
        }
    }
    return tables;
}

QString ComparisonAt(const SqlText& text, size_t index) {
    constexpr QStringView comparisons[] = {u"=", u"<>", u"<", u">", u"<=", u">="};
    // Whole tokens are compared, so "<=" is not mistaken for "<".
    const bool compares = std::ranges::any_of(
        comparisons, [&](QStringView each) { return text.IsSymbol(index, each); });
    return compares || text.IsWord(index, u"LIKE") ? text.Written({index, index + 1}) : QString();
}

}  // namespace

QString SelectClauses::ToText() const {
    // The order is that of the finished statement. The quantifier and the unions have no keyword
    // here because their texts already contain it.
    const std::pair<QStringView, const QString&> clauses[] = {
        {u"", quantifier},       {u"", selectList},    {u"FROM ", from}, {u"WHERE ", where},
        {u"GROUP BY ", groupBy}, {u"HAVING ", having}, {u"", unions},    {u"ORDER BY ", orderBy},
    };
    QString text = u"SELECT"_s;
    for (const auto& [keyword, clause] : clauses)
        if (!clause.isEmpty())
            text.append(u' ').append(keyword).append(clause);
    return text;
}

SelectClauses SplitSelectClauses(const QString& sql) {
    const SqlText text(sql);
    // For anything but a SELECT all clauses come back empty.
    if (!text.IsWord(text.All().begin, u"SELECT"))
        return {};
    const ClauseRanges ranges = FindClauses(text);
    const TokenRange quantifier = QuantifierOf(text, ranges.select);
    return {
        .quantifier = text.OneLine(quantifier),
        .selectList = text.OneLine({quantifier.end, ranges.select.end}),
        .from = text.OneLine(ranges.from),
        .where = text.OneLine(ranges.where),
        .groupBy = text.OneLine(ranges.groupBy),
        .having = text.OneLine(ranges.having),
        .unions = text.OneLine(ranges.unions),
        .orderBy = text.OneLine(ranges.orderBy),
    };
}

QString GetSqlSourceTable(const QString& sql) {
    const SqlText text(sql);
    const TokenRange all = text.All();
    // In an UPDATE the table follows the first word. The range reaches to the end, but only its
    // first table is read.
    const TokenRange from = text.IsWord(all.begin, u"UPDATE") ? TokenRange{all.begin + 1, all.end}
                                                              : FindClauses(text).from;
    size_t first = from.begin;
    while (first < from.end && text.IsSymbol(first, u"("))
        ++first;
    // For a subselect the search starts again inside it, until a table is found or the result is
    // empty.
    if (text.IsWord(first, u"SELECT"))
        return GetSqlSourceTable(text.Written({first, from.end}));
    return first < from.end && text[first].IsName() ? ReadTable(text, first, from.end).table
                                                    : QString();
}

QString GetSqlWhereCondition(const QString& sql) {
    const SqlText text(sql);
    return text.Written(FindClauses(text).where);
}

std::vector<JoinedTable> GetJoinedTables(const QString& sql) {
    const SqlText text(sql);
    return ReadTables(text, FindClauses(text).from);
}

QStringList GetSqlTableNames(const QString& sql) {
    const SqlText text(sql);
    QStringList names;
    // This loop visits every token, so tables in subselects and conditions count too. A name after
    // a dot is taken for a field: "tblA.tblKey" gives only tblA.
    for (size_t i = 0; i < text.Size(); ++i) {
        const bool isField = i > 0 && text.IsSymbol(i - 1, u".");
        if (text[i].IsName() && !isField && text.Value(i).startsWith(u"tbl"))
            names += text.Value(i);
    }
    names.removeDuplicates();
    return names;
}

QString GetConditionOperator(const QString& condition) {
    return ComparisonAt(SqlText(condition), 0);
}

QString GetTrailingOperator(const QString& sql) {
    const SqlText text(sql);
    // The token list closes with an end mark, so the last written token is the one before it: "a
    // =" gives "=".
    return text.Size() > 1 ? ComparisonAt(text, text.Size() - 2) : QString();
}
