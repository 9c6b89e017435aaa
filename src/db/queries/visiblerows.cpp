/*
 * Narrows a SELECT to what the signed-in user may see by swapping the tables in its FROM clauses
 * for subselects. FindTables walks the tokens and notes where tables are named, and WithRules
 * builds a subselect for those that have record rules or, on request, hidden fields. The check for
 * hidden names uses the same walk to learn which tables' hidden fields count.
 */
#include "db/queries/visiblerows.h"

#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "sql/text/sqltext.h"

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
    // The next token exists, because the searches leave the last token of the text out of their
    // range. In "FROM T x" the name x is an alias, while WHERE, ON or the start of a join is not.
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
        // A SELECT in brackets that stand in the place of a table cancels the state passed in, so
        // its column list isn't taken for tables. In "FROM (A INNER JOIN B ...)" the state holds,
        // and A is found.
        if (text.IsWord(i, u"SELECT") || EndsFromClause(text, i))
            isInFrom = false;
        else if (text.IsSymbol(i, u"("))
            FindTables(text, text.Inside(i), expectsTable, tables);
        else if (expectsTable && text[i].IsName())
            tables.push_back(i);
        isInFrom |= text.IsWord(i, u"FROM");
        // A comma announces a table only inside FROM, so "SELECT a, b FROM T, U" gives T and U but
        // not b.
        expectsTable =
            isInFrom && (IsAnyWord(text, i, {u"FROM", u"JOIN"}) || text.IsSymbol(i, u","));
    }
}

/// Returns "*", or the table's columns with a null of the same type for each hidden one.
QString VisibleItems(const QString& table) {
    const QStringList hidden = GetHiddenFields(table);
    if (hidden.isEmpty())
        return u"*"_s;
    QStringList items;
    for (const QString& field : GetTableFieldNames(table)) {
        const QString name = QuoteName(field);
        // The table's name before the field keeps Jet from reading the field as a circular
        // reference to the alias of the same name.
        items += hidden.contains(field, Qt::CaseInsensitive)
                     ? u"IIf(False, %1.%2, Null) AS %2"_s.arg(QuoteName(table), name)
                     : name;
    }
    return items.join(u", ");
}

QString WithRules(const QString& query, bool hidesFields) {
    const SqlText text(query);
    std::vector<size_t> tables;
    FindTables(text, {0, text.Size() - 1}, false, tables);
    // The replacements are gathered first and made together, since their ranges count tokens of
    // the original text.
    std::vector<SqlText::Replacement> replacements;
    for (const size_t index : tables) {
        const QString rules = GetRecordsPermissionWhere(text.Value(index));
        const QString items = hidesFields ? VisibleItems(text.Value(index)) : u"*"_s;
        if (rules.isEmpty() && items == u"*")
            continue;
        const QString where = rules.isEmpty() ? QString() : u" WHERE "_s + rules;
        const QString table = QuoteName(text.Value(index));
        // Without an alias of its own the subselect takes the table's name, so that T.Field
        // elsewhere still works. With the rule Owner = 5, "FROM T" becomes "FROM (SELECT * FROM T
        // WHERE Owner = 5) AS T".
        const QString alias = HasAlias(text, index) ? QString() : u" AS "_s + table;
        replacements.push_back(
            {{index, index + 1}, u"(SELECT %1 FROM %2%3)%4"_s.arg(items, table, where, alias)});
    }
    return replacements.empty() ? query : text.Replaced(std::move(replacements));
}

}  // namespace

QString WithRecordRules(const QString& query) {
    return WithRules(query, false);
}

QString WithUserRules(const QString& query) {
    return WithRules(query, true);
}

bool QueryNamesHiddenField(const QString& formula) {
    if (IsAdministrator())
        return false;
    const SqlText text(formula);
    std::vector<size_t> tables;
    FindTables(text, {0, text.Size() - 1}, false, tables);
    // The hidden fields of all tables found go into one list, so a name counts even if it belongs
    // to another table of the query that shows it.
    QStringList hidden;
    for (const size_t table : tables)
        hidden += GetHiddenFields(text.Value(table));
    for (size_t i = 0; i < text.Size(); ++i) {
        if (text[i].IsName() && hidden.contains(text.Value(i), Qt::CaseInsensitive))
            return true;
    }
    return false;
}
