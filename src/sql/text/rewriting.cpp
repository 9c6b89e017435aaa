/*
 * Rewrites statements as text: drops LEFT JOINs, puts values in the place of sub-selects, changes
 * the case of keywords and removes doubled brackets. Both functions for joins rely on
 * WithoutJoins, which walks a FROM clause from its last join to its first and asks a callback
 * about each. RemoveUnusedJoins needs this order, because its callback learns from every join that
 * stays which earlier tables are needed. Most other functions collect replacements by token range
 * and let SqlText apply them together.
 */
#include "sql/text/rewriting.h"

#include "sql/text/fieldscope.h"

#include <algorithm>
#include <span>

using namespace Qt::StringLiterals;

namespace {

/// Returns the words of the last join outside brackets. A "," counts as a join.
TokenRange LastJoin(const SqlText& from, TokenRange range) {
    TokenRange last;
    for (size_t i = range.begin; i < range.end;) {
        const size_t words = from.IsSymbol(i, u",") ? 1 : from.JoinLength(i);
        if (words > 0)
            last = {i, i + words};
        // Jumps behind all words of a join, since the JOIN in "LEFT JOIN" would otherwise be found
        // again as a join of its own. Next() steps over joins in brackets.
        i = words > 0 ? last.end : from.Next(i);
    }
    return last;
}

/// Returns whether the join adds any of these tables.
bool BringsAny(const SqlText& from, TokenRange joined, const QStringList& qualifiers) {
    // The piece behind JOIN starts with a table, so a FROM in front makes it a clause that can be
    // parsed.
    return std::ranges::any_of(
        GetJoinedTables(u"FROM "_s + from.Written(joined)), [&](const JoinedTable& table) {
            return qualifiers.contains(table.Qualifier(), Qt::CaseInsensitive);
        });
}

/// Returns the FROM clause without the LEFT JOINs that `goes` names. It is asked from the last join
/// to the first, with all that stands behind the word JOIN.
QString WithoutJoins(const SqlText& from, TokenRange range,
                     const std::function<bool(TokenRange joined, bool isLeft)>& goes) {
    const TokenRange join = LastJoin(from, range);
    if (join.IsEmpty())
        return from.OneLine(range);
    const TokenRange before{range.begin, join.begin};
    // In nested joins, as in "(a LEFT JOIN b ON ...) LEFT JOIN c ON ...", the earlier joins stand
    // in brackets. They must come off before LastJoin can see the join of b.
    const TokenRange inside = from.WithoutBrackets(before);
    const bool isLeft = from.IsWord(join.begin, u"LEFT");
    // `goes` is called first and for other joins too, because it may have to note the tables that
    // a remaining join uses. Whatever it answers, only a LEFT JOIN is dropped.
    if (goes({join.end, range.end}, isLeft) && isLeft)
        return WithoutJoins(from, inside, goes);
    const QString rest = WithoutJoins(from, inside, goes);
    // Brackets come back only around a join that is left. If b goes from the example above, the
    // result is "a LEFT JOIN c ON ..." without them.
    const bool isJoined = GetJoinedTables(u"FROM "_s + rest).size() > 1;
    const QString left = isJoined && inside.begin > before.begin ? u'(' + rest + u')' : rest;
    return left + (from.IsSymbol(join.begin, u",") ? u""_s : u" "_s) +
           from.OneLine({join.begin, range.end});
}

constexpr QStringView raisedWords[] = {
    u"select", u"top",    u"from",     u"where",       u"order", u"group",  u"by",     u"having",
    u"join",   u"left",   u"right",    u"full",        u"on",    u"as",     u"insert", u"into",
    u"update", u"set",    u"delete",   u"exists",      u"union", u"create", u"alter",  u"table",
    u"view",   u"column", u"distinct", u"distinctrow", u"is",    u"not",    u"null",
};
constexpr QStringView loweredWords[] = {
    u"SELECT", u"AS", u"FROM", u"INNER", u"OUTER", u"LEFT", u"JOIN",   u"WHERE",
    u"AND",    u"OR", u"NOT",  u"ORDER", u"GROUP", u"BY",   u"HAVING",
};

QString ChangeCase(const QString& sql, std::span<const QStringView> words,
                   QString (*change)(const QString&)) {
    const SqlText text(sql);
    std::vector<SqlText::Replacement> changed;
    for (size_t i = 0; i < text.Size(); ++i) {
        const QString word = text.Written({i, i + 1});
        // The comparison is exact, so a word in mixed case matches neither list. Bracketed names
        // are tokens of another kind.
        if (text[i].kind == Jet::Token::Kind::Word && std::ranges::find(words, word) != words.end())
            changed.push_back({.range = {i, i + 1}, .text = change(word)});
    }
    return text.Replaced(std::move(changed));
}

}  // namespace

QString RemoveUnusedJoins(const SelectClauses& select, const FieldsOfTable& fieldsOf) {
    const FieldScope scope(GetJoinedTables(select.ToText()), fieldsOf);
    SelectClauses others = select;
    others.quantifier.clear();
    // Join conditions must not count as uses yet, or each join would keep itself. The callback
    // below adds those of the joins that stay.
    others.from.clear();
    std::vector<FieldUse> uses = scope.FindUses(SqlText(others.ToText()));
    std::erase_if(uses, [](const FieldUse& use) { return use.isInner; });
    // A "*" without a table shows the fields of all tables, so every join is needed.
    if (std::ranges::any_of(
            uses, [](const FieldUse& use) { return use.field == u"*" && use.qualifier.isEmpty(); }))
        return select.from;
    QStringList used;
    const auto add = [&](const std::vector<FieldUse>& more) {
        for (const FieldUse& use : more)
            if (use.owner)
                used += use.owner->Qualifier();
    };
    add(uses);

    const SqlText from(select.from);
    // Take "(a LEFT JOIN b ON a.k = b.id) LEFT JOIN c ON b.m = c.id". If c is used, its join stays
    // and its condition adds b, so b stays as well. If only a is used, c goes first, nothing adds
    // b, and b goes too.
    return WithoutJoins(from, from.All(), [&](TokenRange joined, bool isLeft) {
        if (isLeft && !BringsAny(from, joined, used))
            return true;
        // The condition of a join that stays may need the tables before it.
        add(scope.FindUses(SqlText(from.Written(joined))));
        return false;
    });
}

QString RemoveLeftJoins(const QString& from, const QStringList& qualifiers) {
    const SqlText text(from);
    return WithoutJoins(text, text.All(), [&](TokenRange joined, bool) {
        return BringsAny(text, joined, qualifiers);
    });
}

QString InlineSubselects(const QString& sql,
                         const std::function<QString(const QString& select)>& literalOf) {
    const SqlText text(sql);
    const size_t begin = text.All().begin;
    if (!text.IsWord(begin, u"UPDATE"))
        return sql;
    // Without a WHERE this is the end of the statement, as FindClauses then gives an empty range
    // there. Sub-selects in the condition are not touched.
    const size_t end = FindClauses(text).where.begin;
    std::vector<SqlText::Replacement> values;
    for (size_t i = begin + 1; i < end; ++i) {
        const TokenRange select = text.Inside(i);
        // Behind IN and EXISTS a sub-select stands for a set of rows, which no single literal can
        // replace.
        const bool isValue = !text.IsWord(i - 1, u"IN") && !text.IsWord(i - 1, u"EXISTS");
        if (select.IsEmpty() || !text.IsSubselect(i) || !isValue)
            continue;
        values.push_back({.range = {i, select.end + 1}, .text = literalOf(text.Written(select))});
        // Skips the inside, because a nested sub-select would give a second replacement within the
        // first.
        i = select.end;
    }
    return text.Replaced(std::move(values));
}

QString UpperCaseSqlKeywords(const QString& sql) {
    return ChangeCase(sql, raisedWords, [](const QString& word) { return word.toUpper(); });
}

QString LowerCaseSqlKeywords(const QString& sql) {
    return ChangeCase(sql, loweredWords, [](const QString& word) { return word.toLower(); });
}

QString CollapseDoubleParentheses(const QString& sql) {
    const SqlText text(sql);
    std::vector<SqlText::Replacement> removed;
    for (size_t i = 0; i < text.Size(); ++i) {
        if (!text.IsWord(text.Next(i), u"AS"))
            continue;
        // Keeps the outer pair and removes the next one while it fills the outer one completely.
        // In "((a + b)) AS c" the inner pair, tokens 1 and 5, goes. "((a) + (b)) AS c" stays,
        // because its first inner bracket closes too early.
        for (TokenRange outer = text.Inside(i); !outer.IsEmpty(); outer = text.Inside(i)) {
            if (text.Next(++i) != outer.end || text.Inside(i).IsEmpty())
                break;
            removed.push_back({.range = {i, i + 1}});
            removed.push_back({.range = {outer.end - 1, outer.end}});
        }
    }
    return text.Replaced(std::move(removed));
}

QString GetFreeTableAlias(const QString& sql) {
    const SqlText text(sql);
    for (char16_t letter = u'a'; letter <= u'k'; ++letter) {
        const QString alias(QChar{letter});
        bool taken = false;
        // Any name counts, also that of a field, so a letter may be passed over although no table
        // uses it.
        for (size_t i = 0; i < text.Size(); ++i)
            taken |= text.IsName(i, alias);
        if (!taken)
            return alias;
    }
    return {};
}
