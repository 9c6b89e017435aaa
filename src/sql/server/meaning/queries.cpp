/*
 * Turns the text of a query into a list of edits, each a range of tokens with the text that
 * replaces it. ReadQuery splits a union into its members, and ReadSelect finds the clauses of one
 * member and passes them on to the readers below. The sources must be read first, because fields
 * are looked up in the innermost scope, which ReadSource fills and ReadItems extends with aliases.
 * A RowShape goes back to the caller, so that an outer query knows the columns of an inner one and
 * the order it has lost.
 */
#include "sql/server/meaning/reader.h"
#include "sql/text/sqlname.h"
#include "util/values/compare.h"

#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = Jet::Token::Kind;

namespace ServerRules {
namespace {

using Form = Term::Form;

bool JoinsSelects(const Draft& text, size_t index) {
    return text.IsAnyWord(index, {u"UNION", u"EXCEPT", u"INTERSECT"});
}

bool IsOneName(const Draft& text, TokenRange range) {
    return !range.IsEmpty() && text.NameAt(range.begin).end == range.end;
}

/// Returns a key of ORDER BY without its ASC or DESC.
TokenRange SortedValue(const Draft& text, TokenRange key) {
    // A key of a single token is a value even if it is spelled like a direction. With "Total DESC"
    // at tokens 5 and 6 the key is {5, 7} and the result {5, 6}.
    const bool hasDirection =
        key.end > key.begin + 1 && text.IsAnyWord(key.end - 1, {u"ASC", u"DESC"});
    return {key.begin, key.end - hasDirection};
}

/// Tests for a total outside sub-selects.
bool HasTotal(const Draft& text, TokenRange items) {
    // Only sub-selects are stepped over as a whole. Other brackets are entered token by token, so
    // that the total in "(Sum(a) + 1)" is found.
    for (size_t i = items.begin; i < items.end; i = text.IsSubselect(i) ? text.Next(i) : i + 1) {
        if (text.IsTotal(i))
            return true;
    }
    return false;
}

}  // namespace

// Asks `typeOf` first, then the query's own columns, then the sources behind "*", and the first
// match wins. A 0 from `typeOf` doesn't count as found, but a column listed with type 0 does, so
// callers must test the optional and not its value.
std::optional<int> RowShape::Find(const QString& column, const TypeOfField& typeOf) const {
    if (const int type = table.isEmpty() || !typeOf ? 0 : typeOf(table, column))
        return type;
    for (const auto& [own, type] : columns) {
        if (Values::SameText(own, column))
            return type;
    }
    for (const RowShape& source : starred) {
        if (const std::optional<int> type = source.Find(column, typeOf))
            return type;
    }
    return {};
}

// A bracket that begins with a bracketed SELECT is a query only if a set operator follows, as in
// "((SELECT ...) UNION (SELECT ...))". Otherwise it may hold a join whose first source is a
// derived table.
bool MeaningReader::HoldsQuery(size_t open) const {
    const TokenRange inside = m_text.Inside(open);
    return m_text.IsSubselect(open) ||
           (m_text.IsSubselect(inside.begin) && JoinsSelects(m_text, m_text.Next(inside.begin)));
}

// Returns the end of the range when the clause is missing. ReadSelect relies on that to get empty
// ranges.
size_t MeaningReader::FindClause(TokenRange range, QStringView word) const {
    size_t found = m_text.Find(range, word);
    // Without BY, "Group" and "Order" are names.
    const bool needsBy = word == u"GROUP" || word == u"ORDER";
    while (needsBy && found < range.end && !m_text.IsWord(found + 1, u"BY"))
        found = m_text.Find({found + 1, range.end}, word);
    return found;
}

MeaningReader::QueryRead MeaningReader::ReadQuery(TokenRange range, Place place, bool isInUnion) {
    const QScopedValueRollback deeper(m_depth, m_depth + 1);
    std::vector<TokenRange> members{range};
    // Each member reaches to the end of the range until the next set operator cuts it off. In
    // "SELECT a UNION ALL SELECT b" the operator is token 2, so the members are {0, 2} and {4, 6}.
    for (size_t i = range.begin; i < range.end; i = m_text.Next(i)) {
        if (JoinsSelects(m_text, i)) {
            members.back().end = i;
            members.push_back(
                {std::min(i + 1 + m_text.IsWord(i + 1, u"ALL"), range.end), range.end});
        }
    }
    Terms edits;
    if (members.size() > 1) {
        isInUnion = true;
        // The order of a union is that of all its rows, and its keys can only be names or numbers.
        members.back().end = FindClause(members.back(), u"ORDER");
        // Inside another statement the server takes no ORDER BY without TOP, so an edit without a
        // text removes it.
        if (place != Place::Alone && members.back().end < range.end)
            edits.push_back({.range = {members.back().end, range.end}});
    }
    std::vector<RowShape> shapes;
    for (const TokenRange member : members) {
        const TokenRange select = m_text.WithoutBrackets(member);
        // A member that is nested too deeply or empty gets no edits and so keeps its spelling. It
        // adds no shape either.
        if (m_depth > deepest || select.IsEmpty())
            continue;
        // What stands in brackets may be a union itself, so it goes through ReadQuery again.
        // `isInUnion` is handed down because the limits on sorting and on TOP 1 hold for a
        // bracketed member too.
        if (select.begin > member.begin) {
            const QueryRead inner = ReadQuery(select, place, isInUnion);
            edits.push_back(inner.term);
            shapes.push_back(inner.shape);
        } else if (m_text.IsWord(select.begin, u"SELECT")) {
            shapes.push_back(ReadSelect(select, place, isInUnion, edits));
        }
    }
    // A union takes its names and types from its first member. As a value the query has the type
    // of its first column, or 0 when it shows only "*", since stars go to `starred` and leave
    // `columns` empty.
    const RowShape shape = shapes.empty() ? RowShape() : shapes.front();
    const int type = shape.columns.empty() ? 0 : shape.columns.front().second;
    return {Placed({.type = type}, range, edits), shape};
}

RowShape MeaningReader::ReadSelect(TokenRange range, Place place, bool isInUnion, Terms& edits) {
    m_scopes.emplace_back();
    // The guard removes the scope on every way out, exceptions included, so that the caller finds
    // its own scope at the back again.
    const auto leave = qScopeGuard([this] { m_scopes.pop_back(); });
    // The clauses are searched from the last to the first, each only up to the one behind it, so a
    // missing clause shares the index of its successor. "SELECT a FROM t WHERE b ORDER BY c" gives
    // order, having and group 6, where 4 and from 2.
    const size_t order = FindClause(range, u"ORDER");
    const size_t having = FindClause({range.begin, order}, u"HAVING");
    const size_t group = FindClause({range.begin, having}, u"GROUP");
    const size_t where = FindClause({range.begin, group}, u"WHERE");
    const size_t from = FindClause({range.begin, where}, u"FROM");
    const bool hasTop = m_text.Find({range.begin, from}, u"TOP") < from;
    // Of several rows a file takes the first for the value, where the server would fail.
    const bool isOneRow =
        from == where || (group == having && HasTotal(m_text, {range.begin, from}));
    // In a union TOP 1 would limit one member instead of the whole result, so none is added there.
    const bool needsTop = place == Place::Value && !hasTop && !isInUnion && !isOneRow;

    if (from < where)
        ReadFrom({from + 1, where}, edits);
    const TokenRange items{ReadQuantifier({range.begin, from}, needsTop, edits), from};
    // ReadColumn and ItemsWithYesNo need the items later, to resolve a key such as "ORDER BY 2"
    // and to replace DISTINCT.
    m_scopes.back().items = items;
    // The server refuses a derived table that has a column without a name.
    const bool needsNames = place == Place::Derived || (place == Place::Alone && from < where);
    RowShape shape = ReadItems(items, needsNames, edits);
    ReadWhere(where, group, edits);
    QStringList groups;
    // The minimum keeps the range empty when there is no GROUP BY and `group` equals `having`.
    for (const TokenRange key : m_text.SplitAtCommas({std::min(group + 2, having), having})) {
        // The edit keeps a yes/no key as it is for grouping, while the text collected for sorting
        // makes a number of it, as ReadOrder does.
        const Term value = AsValue(Read(key));
        edits.push_back(value);
        groups += (value.type == Ado::Boolean ? AsNumber(value) : value).sql;
    }
    // These texts may become an ORDER BY, in which the server accepts no key twice.
    groups.removeDuplicates();
    ReadWhere(having, order, edits);

    // The reference is taken only after the clauses are read, because nested queries push scopes
    // and can move the elements of `m_scopes`. ReadOrder may do so again, so `sources` must not be
    // used after it.
    const std::vector<RowShape>& sources = m_scopes.back().sources;
    const bool showsOneSource = sources.size() == 1 && items.end == items.begin + 1 &&
                                m_text.IsSymbol(items.begin, u"*") && !isInUnion;
    // The server accepts ORDER BY only in the outermost query or together with TOP.
    const bool mayOrder = place == Place::Alone || hasTop || needsTop;
    // Without ORDER BY this is an empty range at the end of the query, which is where the edits
    // below insert one.
    const TokenRange keys{std::min(order + 2, range.end), range.end};
    // With DISTINCT or in a union the server sorts only by columns of the result, so a yes/no key
    // can't be turned into a number there.
    bool mayCalculate = !isInUnion && !m_text.IsWord(range.begin + 1, u"DISTINCT");
    if (!mayCalculate && !isInUnion && !keys.IsEmpty() && mayOrder && group == having) {
        // Groups can be sorted by what is no column of the result.
        if (const QString fields = ItemsWithYesNo(); !fields.isEmpty()) {
            // "SELECT DISTINCT a, b FROM t ORDER BY b" with a yes/no field b becomes "SELECT a, b
            // FROM t GROUP BY a, b" with b sorted as a number. The rows stay the same, because
            // grouping by all items also leaves one of each.
            mayCalculate = true;
            edits.push_back({.range = {range.begin + 1, range.begin + 2}});
            edits.push_back({.sql = u" GROUP BY "_s + fields, .range = {order, order}});
        }
    }
    if (!keys.IsEmpty() && mayOrder) {
        ReadOrder(keys, shape, mayCalculate, edits);
    } else if (!keys.IsEmpty()) {
        // The order is kept in the shape before it is cut out, so that an outer "SELECT *" over
        // this single source can put it back.
        shape.lostOrder = OrderByColumns(keys, shape);
        edits.push_back({.range = {order, range.end}});
    } else if (showsOneSource && mayOrder && !sources.front().lostOrder.isEmpty()) {
        edits.push_back({.sql = u" ORDER BY "_s + sources.front().lostOrder, .range = keys});
    } else if (!groups.isEmpty() && mayOrder && mayCalculate) {
        // Groups come sorted from a file.
        edits.push_back({.sql = u" ORDER BY "_s + groups.join(u", "), .range = keys});
    }
    return shape;
}

/// Returns where the items begin.
size_t MeaningReader::ReadQuantifier(TokenRange rest, bool needsTop, Terms& edits) {
    // Steps over SELECT. Take moves `rest.begin` behind a word that it finds, so DISTINCTROW then
    // stands at `rest.begin - 1`.
    ++rest.begin;
    if (Take(u"DISTINCTROW", rest))
        edits.push_back({.range = {rest.begin - 1, rest.begin}});
    else if (!Take(u"DISTINCT", rest))
        Take(u"ALL", rest);
    // The empty range inserts the text behind SELECT or DISTINCT, which must come before TOP.
    if (needsTop)
        edits.push_back({.sql = u" TOP 1"_s, .range = {rest.begin, rest.begin}});
    if (Take(u"TOP", rest)) {
        // Next steps over a number as well as over a count in brackets.
        rest.begin = std::min(m_text.Next(rest.begin), rest.end);
        Take(u"PERCENT", rest);
        if (Take(u"WITH", rest))
            Take(u"TIES", rest);
    }
    return rest.begin;
}

RowShape MeaningReader::ReadItems(TokenRange range, bool needsNames, Terms& edits) {
    RowShape shape;
    int unnamed = 0;
    for (const TokenRange item : m_text.SplitAtCommas(range)) {
        // "*" takes in all sources and "t.*" only those named t, three tokens before the end of
        // the item. The text needs no edit, only the shape has to know the sources.
        if (m_text.IsSymbol(item.end - 1, u"*")) {
            for (const RowShape& source : m_scopes.back().sources) {
                if (item.end == item.begin + 1 || m_text.IsName(item.end - 3, source.name))
                    shape.starred.push_back(source);
            }
            continue;
        }
        QString name;
        Term term = ReadItem(item, name);
        const TokenRange value = m_text.WithoutBrackets(term.range);
        // The range of the term leaves out the alias, so "a AS b" still counts as a field.
        const bool isField = IsOneName(m_text, value) && FindName(value);
        // Only a BIT is shown as yes or no. A field must stay one, or it would lose its rights.
        if (term.type == Ado::Boolean && !isField && !m_text.IsWord(value.begin, u"SELECT") &&
            !term.sql.startsWith(u"CONVERT(BIT,"))
            term.sql = u"CONVERT(BIT, %1)"_s.arg(term.sql);
        // An alias that repeats the name of its field is not recorded, as the field can be found
        // by that name anyway.
        if (!name.isEmpty()) {
            if (!isField || !m_text.IsName(value.end - 1, name))
                m_scopes.back().aliases.emplace_back(name, term);
        } else if (IsOneName(m_text, value) && (isField || term.type == Ado::Unknown)) {
            name = m_text.Value(value.end - 1);
        } else if (needsNames && term.form != Form::Unread) {
            // Only items that get a name are counted: "a, b + 1, c + 1" gives Expr1000 to the
            // second and Expr1001 to the third. An unread item gets none, because its text may
            // already name the column.
            name = u"Expr%1"_s.arg(1000 + unnamed++);
            term.sql += u" AS "_s + name;
        }
        shape.columns.emplace_back(name, term.type);
        edits.push_back(term);
    }
    return shape;
}

Term MeaningReader::ReadItem(TokenRange range, QString& alias) {
    const size_t last = range.end - 1;
    // On the server "Total = a + b" names a column.
    if (m_text.IsSymbol(range.begin + 1, u"=") && m_text[range.begin].IsName() &&
        !FindName({range.begin, range.begin + 1}))
        return Placed({.form = Form::Unread}, range);
    // Without AS the last name is an alias only if the tokens before it can end a value: in "Price
    // * 2 Total" it follows a literal, in "a + b" an operator. END and NULL can close an
    // expression themselves, and in "NOT b" the name is the operand.
    if (last > range.begin + 1 && m_text.IsWord(last - 1, u"AS")) {
        alias = m_text.Value(last);
        range.end -= 2;
    } else if (last > range.begin && m_text[last].IsName() &&
               !m_text.IsAnyWord(last, {u"END", u"NULL"}) &&
               (m_text.IsSymbol(last - 1, u")") || m_text.Is(last - 1, Kind::Bracketed) ||
                m_text[last - 1].IsLiteral() || IsOneName(m_text, {range.begin, last})) &&
               !m_text.IsWord(last - 1, u"NOT")) {
        alias = m_text.Value(last);
        --range.end;
    }
    // The server can't show a condition as a column, so it is made a value here.
    const Term term = Read(range);
    return Ado::IsDate(term.type) ? AsDate(term) : AsValue(term);
}

/// Returns the column that a key of ORDER BY names or numbers, so that one can calculate with it.
Term MeaningReader::ReadColumn(TokenRange key) {
    if (m_text.Is(key.begin, Kind::Whole)) {
        const std::vector<TokenRange> items = m_text.SplitAtCommas(m_scopes.back().items);
        // Keys count from 1. A key of 0 wraps around to the largest unsigned number, fails the
        // test against the size and gives a term of unknown type.
        const size_t place = m_text.Value(key.begin).toUInt() - 1;
        const Term item =
            place < items.size() && IsOneName(m_text, items[place]) ? Read(items[place]) : Term();
        return Placed({item.sql, item.type}, key);
    }
    // Aliases come before fields. The server can't calculate with an alias in ORDER BY, so the
    // value behind it is written out, enclosed to hold together inside a larger expression.
    for (const auto& [alias, value] : m_scopes.back().aliases) {
        if (m_text.IsName(key.begin, alias))
            return Placed({value.Enclosed(), value.type}, key);
    }
    return Placed(FindName(key).value_or(Term()), key);
}

QString MeaningReader::ItemsWithYesNo() const {
    const TokenRange items = m_scopes.back().items;
    bool hasYesNo = false;
    for (const TokenRange item : m_text.SplitAtCommas(items)) {
        const std::optional<Term> field = IsOneName(m_text, item) ? FindName(item) : std::nullopt;
        // One item that is no field is enough to keep DISTINCT, and so is a list without a yes/no
        // field.
        if (!field)
            return {};
        hasYesNo = hasYesNo || field->type == Ado::Boolean;
    }
    return hasYesNo ? m_text.Written(items) : QString();
}

void MeaningReader::ReadOrder(TokenRange keys, const RowShape& shape, bool mayCalculate,
                              Terms& edits) {
    QStringList seen;
    for (const TokenRange key : m_text.SplitAtCommas(keys)) {
        const TokenRange value = SortedValue(m_text, key);
        const bool namesColumn = value.end == value.begin + 1 &&
                                 std::ranges::any_of(shape.columns, [&](const auto& column) {
                                     return m_text.IsName(value.begin, column.first);
                                 });
        // The server refuses a key that it has had before.
        const bool isColumn = namesColumn || m_text.Is(value.begin, Kind::Whole);
        // The first key is never dropped, as `seen` is still empty, so the token before a dropped
        // key is its comma. "a, b, A DESC" becomes "a, b". A key that names or numbers a column
        // otherwise keeps its spelling, unless it is a yes/no column one can calculate with or a
        // word reserved on the server.
        const Term sorted = isColumn ? ReadColumn(value) : Read(value);
        if (seen.contains(m_text.OneLine(value), Qt::CaseInsensitive))
            edits.push_back({.range = {key.begin - 1, key.end}});
        else if (sorted.type == Ado::Boolean && mayCalculate)
            edits.push_back(AsNumber(sorted));
        else if (!isColumn)
            edits.push_back(AsValue(sorted));
        else if (IsReservedOnServer(value.begin))
            edits.push_back({.sql = QuoteName(m_text.Value(value.begin)), .range = value});
        seen << m_text.OneLine(value);
    }
}

/// Returns the leading keys as far as they are columns of the result.
QString MeaningReader::OrderByColumns(TokenRange keys, const RowShape& shape) const {
    QStringList order;
    for (const TokenRange key : m_text.SplitAtCommas(keys)) {
        const TokenRange value = SortedValue(m_text, key);
        // Without a direction `value.end` is already behind the key, at a comma or at the end of
        // the query.
        const QString direction = m_text.IsWord(value.end, u"DESC") ? u" DESC"_s : QString();
        // The outer query doesn't know the sources in here, so "t.a DESC" is kept as the column a
        // alone. The first key that is not shown ends the list, because later keys only order rows
        // that are equal in the earlier ones.
        const QString last = m_text.Value(value.end - 1);
        if (value.end == value.begin + 1 && m_text.Is(value.begin, Kind::Whole))
            order << last + direction;
        else if (IsOneName(m_text, value) && shape.Find(last, m_typeOf))
            order << QuoteName(last) + direction;
        else
            break;
    }
    return order.join(u", ");
}

void MeaningReader::ReadFrom(TokenRange range, Terms& edits) {
    const auto separatorAt = [this](size_t index) {
        // Gives the number of tokens that the separator takes, or 0 where none begins.
        return m_text.IsSymbol(index, u",") ? 1 : m_text.JoinLength(index);
    };
    size_t i = ReadSource(range, edits);
    while (i < range.end) {
        if (const size_t length = separatorAt(i)) {
            i = ReadSource({i + length, range.end}, edits);
        } else if (m_text.IsWord(i, u"ON")) {
            // ReadWhere wants the index of the keyword itself. The condition ends at the next
            // separator or at another ON, as in "a JOIN b JOIN c ON ... ON ...".
            const size_t on = i++;
            while (i < range.end && !separatorAt(i) && !m_text.IsWord(i, u"ON"))
                i = m_text.Next(i);
            ReadWhere(on, i, edits);
        } else {
            i = m_text.Next(i);
        }
    }
}

/// Returns the token behind the source and its alias.
size_t MeaningReader::ReadSource(TokenRange rest, Terms& edits) {
    const QScopedValueRollback deeper(m_depth, m_depth + 1);
    const size_t begin = rest.begin;
    // Returning the end stops the loop in ReadFrom, and the rest stays as written.
    if (begin >= rest.end || m_depth > deepest)
        return rest.end;
    RowShape source;
    if (!m_text.IsSymbol(begin, u"(")) {
        // Only the last part of a name such as "dbo.Orders" is kept, both to look up types and to
        // refer to the source.
        while (m_text.IsSymbol(rest.begin + 1, u".") && rest.begin + 2 < rest.end)
            rest.begin += 2;
        source.name = source.table = m_text.Value(rest.begin++);
    } else if (rest.begin = m_text.Next(begin); HoldsQuery(begin)) {
        // A derived table can't use the names of the query that it stands in.
        NameScope around = std::exchange(m_scopes.back(), {});
        // ReadSelect pushes and pops a scope of its own meanwhile, so the scope is reached through
        // `back()` again and not through a reference held across the call.
        const QueryRead query = ReadQuery(m_text.Inside(begin), Place::Derived);
        m_scopes.back() = std::move(around);
        edits.push_back(query.term);
        source = query.shape;
    } else {
        // Brackets around a join add their sources to the same scope and take no alias.
        ReadFrom(m_text.Inside(begin), edits);
        return rest.begin;
    }
    Take(u"AS", rest);
    if (rest.begin < rest.end && m_text[rest.begin].IsName() && !m_text.JoinLength(rest.begin) &&
        !m_text.IsAnyWord(rest.begin, {u"ON", u"WITH", u"CROSS", u"OUTER"})) {
        // The alias replaces the name of the table, while `table` stays for the lookup of types.
        source.name = m_text.Value(rest.begin++);
    } else if (source.name.isEmpty()) {
        // The server demands a name for each derived table. The counter belongs to the reader, so
        // the numbers don't repeat within a statement.
        source.name = u"Derived%1"_s.arg(++m_derivedTables);
        edits.push_back({.sql = u" AS "_s + source.name, .range = {rest.begin, rest.begin}});
    }
    m_scopes.back().sources.push_back(std::move(source));
    return rest.begin;
}

}  // namespace ServerRules
