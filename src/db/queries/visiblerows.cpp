#include "db/queries/visiblerows.h"

#include "db/users/rights.h"
#include "sql/sqlname.h"
#include "sql/sqltext.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool IsAnyWord(const SqlText& text, size_t index, std::initializer_list<QStringView> words) {
    return std::ranges::any_of(words, [&](QStringView word) { return text.IsWord(index, word); });
}

bool EndsFromClause(const SqlText& text, size_t index) {
    return IsAnyWord(text, index, {u"WHERE", u"GROUP", u"HAVING", u"ORDER", u"UNION"});
}

bool HasAlias(const SqlText& text, size_t table) {
    const size_t next = table + 1;
    return text[next].IsName() && !EndsFromClause(text, next) && !text.IsWord(next, u"ON") &&
           text.JoinLength(next) == 0;
}

/// Collects the tokens that name a table in a FROM clause, at any depth. `startsWithTable` is set
/// for brackets that stand in the place of a table, as those round a join do.
void FindTables(const SqlText& text, TokenRange range, bool startsWithTable,
                std::vector<size_t>& tables) {
    bool isInFrom = startsWithTable;
    bool expectsTable = startsWithTable;
    for (size_t i = range.begin; i < range.end; i = text.Next(i)) {
        if (text.IsWord(i, u"SELECT") || EndsFromClause(text, i))
            isInFrom = false;
        else if (text.IsSymbol(i, u"("))
            FindTables(text, text.Inside(i), expectsTable, tables);
        else if (expectsTable && text[i].IsName())
            tables.push_back(i);
        isInFrom |= text.IsWord(i, u"FROM");
        expectsTable =
            isInFrom && (IsAnyWord(text, i, {u"FROM", u"JOIN"}) || text.IsSymbol(i, u","));
    }
}

}  // namespace

QString WithRecordRules(const QString& query) {
    const SqlText text(query);
    std::vector<size_t> tables;
    FindTables(text, {0, text.Size() - 1}, false, tables);
    std::vector<SqlText::Replacement> replacements;
    for (const size_t index : tables) {
        const QString rules = GetRecordsPermissionWhere(text.Value(index));
        if (rules.isEmpty())
            continue;
        const QString table = QuoteName(text.Value(index));
        const QString alias = HasAlias(text, index) ? QString() : u" AS "_s + table;
        replacements.push_back(
            {{index, index + 1}, u"(SELECT * FROM %1 WHERE %2)%3"_s.arg(table, rules, alias)});
    }
    return replacements.empty() ? query : text.Replaced(std::move(replacements));
}
