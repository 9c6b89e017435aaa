/*
 * Cuts a SELECT at those keywords that stand outside parentheses, and keeps the original spelling
 * of each part.
 */
#include "data/odbc/queries/selectparts.h"

#include "data/jet/syntax.h"
#include "data/jet/tokens.h"

#include <algorithm>

SelectParts SelectParts::Cut(const QString& sql) {
    const Jet::Tokens tokens(sql);
    const auto isWord = [&](size_t i, QStringView word) { return tokens.IsWord(tokens[i], word); };
    size_t begin = 0;
    size_t end = tokens.Size() - 1;
    // From here on, end is the token behind the statement. For "(SELECT a FROM t);" it moves from
    // 7 to 6 and then to 5, the closing parenthesis, while begin moves to 1.
    end -= tokens.IsSymbol(tokens[end - 1], u";");
    for (; tokens.IsSymbol(tokens[begin], u"(") && tokens.IsSymbol(tokens[end - 1], u")"); --end)
        ++begin;

    const auto find = [&](QStringView word, QStringView next, size_t otherwise) {
        int depth = 0;
        for (size_t i = begin + 1; i < end; ++i) {
            depth += tokens.IsSymbol(tokens[i], u"(") - tokens.IsSymbol(tokens[i], u")");
            if (depth == 0 && isWord(i, word) && (next.isEmpty() || isWord(i + 1, next)))
                return i;
        }
        return otherwise;
    };
    // The search runs backwards because a missing clause takes the start of the next one and so
    // becomes empty.
    const size_t orderBy = find(u"ORDER", u"BY", end);
    const size_t where = find(u"WHERE", {}, orderBy);
    const size_t from = find(u"FROM", {}, where);
    const size_t top = begin + 1 + (isWord(begin + 1, u"ALL") || isWord(begin + 1, u"DISTINCTROW"));
    // Without a number behind it, TOP is left among the items, as it may be a column's name.
    const bool hasTop = isWord(top, u"TOP") && tokens[top + 1].kind == Jet::Token::Kind::Whole;
    const size_t items = hasTop ? top + 2 : top;

    const auto text = [&](size_t first, size_t behind) {
        return sql.first(tokens[behind].start).sliced(tokens[first].start).trimmed();
    };
    return {text(top, items), text(items, from), text(from, where), text(where, orderBy),
            text(orderBy, end)};
}

bool SelectParts::RefersToItems(const Jet::Query& query) const {
    const auto isNumber = [](const Jet::SortItem& item) {
        return item.expression.kind == Jet::Expression::Kind::Literal;
    };
    // This finds parts of words too: the alias "No" is found in "WHERE Note = 1". Such a mistake
    // only makes ReadKeys send the whole query.
    const auto isMentioned = [this](const Jet::SelectItem& item) {
        return !item.alias.isEmpty() && (where.contains(item.alias, Qt::CaseInsensitive) ||
                                         orderBy.contains(item.alias, Qt::CaseInsensitive));
    };
    return std::ranges::any_of(query.orderBy, isNumber) ||
           std::ranges::any_of(query.selects.front().items, isMentioned);
}
