/*
 * Builds a From for each source, from single tables up to nested joins, and merges these into one.
 * A From holds the SQL in a head and a list of joins, the columns visible outside, the conditions
 * left for WHERE, and a text that is Null if its row is missing. Level collects the tables of one
 * flat query, and a From refers to them by index. Joined does the merging and decides whether a
 * side can stay flat; FindMatch tells it whether a join finds at most one row, so that TextFor may
 * later leave that join out.
 */
#include "data/dberror.h"
#include "data/jet/builder.h"
#include "data/schema.h"

#include <algorithm>

using namespace Qt::StringLiterals;

/// Writes the FROM clause. Tables get aliases of their own, and simple views are replaced by their
/// tables. So SQLite gets one flat join and can look up rows by their keys, however deeply views
/// are nested.
namespace Jet {

namespace {

QByteArray AllOf(const std::vector<QByteArray>& conditions) {
    // An empty list gives "1", which is true, so the result can stand after ON or WHERE in any
    // case.
    return conditions.empty() ? QByteArray("1") : Balanced(conditions, " AND ");
}

/// Returns whether the view only selects rows and columns, and so can be replaced by its tables.
bool CanBePutIn(const Query& query) {
    // A union, DISTINCT, TOP, grouping or a total changes which rows there are, so it needs a
    // SELECT of its own. An ORDER BY is no obstacle, as ViewFrom passes it on.
    if (query.selects.size() != 1)
        return false;
    const Select& select = query.selects.front();
    return select.from && !select.distinct && !select.top && select.groupBy.empty() &&
           !select.having && std::none_of(select.items.begin(), select.items.end(), [](auto& item) {
               return HasTotal(item.expression);
           });
}

template <class Item>
void Append(std::vector<Item>& to, const std::vector<Item>& from) {
    to.insert(to.end(), from.begin(), from.end());
}

/// Returns whether the SQL uses a column of one of these sources. May return true because of a
/// literal that looks like an alias; the only cost is a slower query.
bool Mentions(const QByteArray& text, const std::vector<int>& sources, size_t first,
              const Level& level) {
    for (size_t i = first; i < sources.size(); ++i) {
        // The dot ends the alias, so "t1." isn't found in "t10.ID".
        if (text.contains(level.sources[sources[i]].alias + '.'))
            return true;
    }
    return false;
}

/// Makes calculated columns Null, as stored ones are, when an outer join finds no row.
void AllowMissingRow(From& side) {
    for (Place& place : side.places) {
        for (Column& column : place.columns) {
            Typed& value = column.value;
            // A stored field becomes Null by itself in an outer join. A calculation such as 1 or
            // Nz(x) would still give a value, so it is tied to the row's presence.
            if (value.direct)
                continue;
            value.sql = "(CASE WHEN " + side.present + " IS NOT NULL THEN " +
                        Converted(value, value.type) + " END)";
            value.truth = false;
            // A value that was never Null is now Null exactly when the row is missing. For other
            // values there is no such simple test any more, so the mark is cleared.
            value.nullWith = value.nullWith == Typed::neverNull ? side.present : QByteArray();
        }
    }
}

}  // namespace

QByteArray StoredSource::KeyText() const {
    return alias + '.' + QuotedName(key);
}

QByteArray From::Text() const {
    QByteArray text = head;
    for (const JoinClause& join : tail)
        text += join.text;
    return text;
}

QByteArray From::TextFor(const QByteArray& rest) const {
    // Goes backwards, since a join that is kept may need the ones before it.
    QByteArray joined;
    for (auto join = tail.rbegin(); join != tail.rend(); ++join) {
        // A join with an empty optionalAlias can change the rows and is kept in any case. An
        // optional one stays if the rest of the statement or a later kept join uses its alias: if
        // only t2 is mentioned, but t2 is joined by a field of t1, both stay.
        const QByteArray column = join->optionalAlias + '.';
        if (join->optionalAlias.isEmpty() || rest.contains(column) || joined.contains(column))
            joined.prepend(join->text);
    }
    return head + joined;
}

From Builder::BuildFrom(const Source& source, Scope* outer, Level& level) {
    switch (source.kind) {
        case Source::Kind::Join:
            return JoinFrom(source, outer, level);
        case Source::Kind::Subselect:
            level.subselects = true;
            return ViewFrom(source.alias, *source.query, outer, level);
        case Source::Kind::Table:
            break;
    }
    // Tables are searched before views, so a table wins if both have the name.
    if (m_schema.FindTable(source.name))
        return TableFrom(source, level);
    const SchemaView* view = m_schema.FindView(source.name);
    if (!view)
        throw DbError::NoTable(source.name);
    if (!view->query)
        throw DbError::Syntax(u"текст запроса '%1' не читается"_s.arg(view->name));
    // m_views holds the views that are being built right now. A view found in it would refer to
    // itself, directly or through others, and recurse without end.
    if (m_views.contains(view->name))
        throw DbError::Syntax(u"запрос '%1' обращается сам к себе"_s.arg(view->name));
    // While the list isn't empty, WriteLiteral writes literals out as text. The name must be
    // removed again afterwards, or the same view couldn't be used twice in a statement.
    m_views.append(view->name);
    From from =
        ViewFrom(source.alias.isEmpty() ? view->name : source.alias, *view->query, nullptr, level);
    m_views.removeLast();
    return from;
}

From Builder::TableFrom(const Source& source, Level& level) {
    const SchemaTable& table = *m_schema.FindTable(source.name);
    Read(table.name);
    const int index = int(level.sources.size());
    // The counter runs through the whole statement, so a table that is used twice gets two aliases
    // and its fields stay distinct.
    const QByteArray alias = 't' + QByteArray::number(m_aliases++);
    level.sources.push_back({table.name, table.key, alias, {}});

    From from;
    from.head = QuotedName(table.name) + " AS " + alias;
    from.sources = {index};
    // The key is Null only if an outer join found no row, which makes it a test for the row's
    // presence.
    from.present = table.key.isEmpty() ? QByteArray("1") : level.sources.back().KeyText();
    Place place{source.alias.isEmpty() ? table.name : source.alias, {}};
    for (const SchemaColumn& column : table.columns) {
        Typed value =
            Typed::Calculated(alias + '.' + QuotedName(column.name), column.type, column.size);
        value.direct = true;
        value.table = table.name;
        value.field = column.name;
        value.source = index;
        value.counter = column.counter;
        value.indexed = column.indexed;
        place.columns.push_back({column.name, value});
    }
    from.places.push_back(std::move(place));
    return from;
}

From Builder::ViewFrom(const QString& name, const Query& query, Scope* outer, Level& level) {
    if (!CanBePutIn(query))
        return DerivedFrom(name, query, outer, level);
    const Select& select = query.selects.front();
    From from = BuildFrom(*select.from, outer, level);
    // The scope points to from.places, so these must stay in place until the items, the condition
    // and the order are written. Only then are they replaced by the view's own columns.
    Scope scope{&from.places, outer, &select};
    Place place{name, BuildItems(select, scope)};
    // Set before WHERE and ORDER BY are written, because Resolve uses the outputs to settle an
    // ambiguous name.
    scope.outputs = place.columns;
    if (select.where)
        from.conditions.push_back(Truth(Write(*select.where, scope)));
    if (!query.orderBy.empty())
        from.order = BuildOrder(query.orderBy, scope);
    from.places = {std::move(place)};
    return from;
}

From Builder::DerivedFrom(const QString& name, const Query& query, Scope* outer, Level& level) {
    Derived derived = BuildDerived(query, outer, Ordered::Outside);
    level.derived = true;
    const QByteArray alias = 's' + QByteArray::number(m_aliases++);
    From from;
    from.lookUpsOnly = false;
    // The additional column is 1 in each row of the sub-select and becomes Null if an outer join
    // finds none.
    from.head = "(SELECT *, 1 AS present FROM (" + derived.text + ")) AS " + alias;
    from.present = alias + ".present";
    // The columns come with bare names, which need the alias in the enclosing query. The same goes
    // for the keys of the order.
    for (Column& column : derived.columns)
        column.value.sql = alias + '.' + column.value.sql;
    for (Order& order : derived.order)
        order.key = alias + '.' + order.key;
    from.places.push_back({name, std::move(derived.columns)});
    from.order = std::move(derived.order);
    return from;
}

From Builder::JoinFrom(const Source& source, Scope* outer, Level& level) {
    From left = BuildFrom(source.sides[0], outer, level);
    // Building the right side may set the flag, so its old value is saved and put back unless the
    // right side is itself a sub-select.
    const bool hadSubselects = level.subselects;
    From right = BuildFrom(source.sides[1], outer, level);
    // What a joined view selects from doesn't matter: its rows are only looked up.
    if (source.sides[1].kind != Source::Kind::Subselect)
        level.subselects = hadSubselects;
    // A condition of one side must be applied before a full join: in WHERE it would remove rows
    // that only the other side has.
    if (source.join == Source::Join::Full) {
        Enclose(left, level);
        Enclose(right, level);
    }
    // A copy, since both sides are moved away below while the scope is still in use.
    std::vector<Place> places = left.places;
    places.insert(places.end(), right.places.begin(), right.places.end());
    Scope scope{&places, outer};
    const Expression* on = source.on ? &*source.on : nullptr;

    // A right join is written as a left join with its sides exchanged. The order of the columns
    // stays.
    const bool turned = source.join == Source::Join::Right;
    const size_t leftPlaces = left.places.size();
    From joined =
        turned ? Joined(std::move(right), std::move(left), Source::Join::Left, on, scope, level)
               : Joined(std::move(left), std::move(right), source.join, on, scope, level);
    // After the exchange the places of the right side come first. With A, B on the left and C on
    // the right, C, A, B is turned back into A, B, C.
    if (turned)
        std::rotate(joined.places.begin(), joined.places.end() - leftPlaces, joined.places.end());
    return joined;
}

void Builder::Enclose(From& side, Level& level) {
    if (side.conditions.empty())
        return;
    // Wraps the side in a SELECT that applies its conditions. Its columns are renamed to c0, c1
    // and so on, because names from several tables could coincide.
    const QByteArray alias = 's' + QByteArray::number(m_aliases++);
    QByteArray columns;
    int count = 0;
    for (Place& place : side.places) {
        for (Column& column : place.columns) {
            const QByteArray name = 'c' + QByteArray::number(count++);
            columns += Converted(column.value, column.value.type) + " AS " + name + ", ";
            column.value.sql = alias + '.' + name;
            column.value.truth = false;
            column.value.nullWith.clear();
            // The column is now read from the sub-select and turns Null by itself, so
            // AllowMissingRow can skip it. It no longer belongs to a table of the level, hence
            // source -1.
            column.value.direct = true;
            column.value.source = -1;
        }
    }
    side.head = "(SELECT " + columns + "1 AS present FROM " + side.Text() + " WHERE " +
                AllOf(side.conditions) + ") AS " + alias;
    side.tail.clear();
    side.present = alias + ".present";
    side.conditions.clear();
    side.joins.clear();
    side.order.clear();
    side.sources.clear();
    side.lookUpsOnly = false;
    level.derived = true;
}

From Builder::Joined(From kept, From other, Source::Join join, const Expression* on, Scope& scope,
                     Level& level) {
    const bool outerJoin = join == Source::Join::Left || join == Source::Join::Full;
    std::vector<QByteArray> conditions;
    if (on)
        conditions.push_back(Truth(Write(*on, scope)));
    // The conditions of the optional side go into ON. In WHERE they would also drop the kept rows
    // that have no partner.
    if (outerJoin) {
        Append(conditions, other.conditions);
        other.conditions.clear();
        other.joins.clear();
    }
    const QByteArray condition = AllOf(conditions);
    // When a side only looks up further rows behind its first table, these joins can come after the
    // whole join.
    const bool flat = !outerJoin || other.tail.empty() ||
                      (join == Source::Join::Left && other.lookUpsOnly &&
                       !Mentions(condition, other.sources, 1, level));
    Match match = Match::Many;
    if (on && flat && !other.sources.empty() && join != Source::Join::Full && other.lookUpsOnly &&
        !Mentions(condition, other.sources, 1, level))
        match = FindMatch(*on, scope, other, level);
    const bool lookUp = match == Match::OneByKey;
    // Records the condition that fixes the single row of this table.
    if (lookUp)
        level.sources[other.sources.front()].determinedBy = condition;

    From result;
    result.head = kept.head;
    result.lookUpsOnly = kept.lookUpsOnly && lookUp && join == Source::Join::Left;
    const QByteArray outerWord = join == Source::Join::Full ? " FULL JOIN " : " LEFT JOIN ";
    JoinClause clause;
    if (!flat)
        clause.text = outerWord + '(' + other.Text() + ") ON " + condition;
    else
        clause.text =
            outerJoin ? outerWord + other.head + " ON " + condition : " JOIN " + other.head;
    // A left join that finds at most one row neither adds nor removes rows, so it can be left out
    // if nothing uses its columns.
    if (outerJoin && match != Match::Many)
        clause.optionalAlias = level.sources[other.sources.front()].alias;
    result.tail = std::move(kept.tail);
    result.tail.push_back(clause);
    if (flat)
        Append(result.tail, other.tail);
    if (outerJoin) {
        // Must follow the writing of the ON condition above, which compares the values as they are
        // before a row can be missing.
        AllowMissingRow(other);
    } else {
        Append(kept.conditions, conditions);
        Append(kept.joins, conditions);
    }
    result.present = kept.present;
    if (join == Source::Join::Full) {
        AllowMissingRow(kept);
        // In a full join either side can be missing, so the row exists if one of them does.
        result.present = "COALESCE(" + kept.present + ", " + other.present + ')';
    }

    result.places = std::move(kept.places);
    std::move(other.places.begin(), other.places.end(), std::back_inserter(result.places));
    result.conditions = std::move(kept.conditions);
    Append(result.conditions, other.conditions);
    result.joins = std::move(kept.joins);
    Append(result.joins, other.joins);
    // Only the order of the kept side survives; that of the other side is dropped.
    result.order = std::move(kept.order);
    result.sources = std::move(kept.sources);
    result.sources.insert(result.sources.end(), other.sources.begin(), other.sources.end());
    return result;
}

Builder::Match Builder::FindMatch(const Expression& on, Scope& scope, const From& side,
                                  const Level& level) {
    if (on.kind != Expression::Kind::Operation)
        return Match::Many;
    if (on.op == Operator::And) {
        // One part that fixes the row is enough, as further parts joined by AND can only exclude
        // it. Taking the maximum relies on the order of Match, from Many up to OneByKey.
        Match best = Match::Many;
        for (const Expression& part : on.arguments)
            best = std::max(best, FindMatch(part, scope, side, level));
        return best;
    }
    if (on.op != Operator::Equal)
        return Match::Many;
    // The caller makes sure that the side has at least one source. Its first table is the one that
    // the condition has to fix.
    const StoredSource& root = level.sources[side.sources.front()];
    const auto match = [&](const Typed& own, const Typed& other) {
        // The other side is a plain field, which is Null if its row is missing, and so finds no row
        // here.
        if (!other.direct || other.source < 0 || Mentions(other.sql, side.sources, 0, level) ||
            !own.direct || own.sql != root.alias + '.' + QuotedName(own.field))
            return Match::Many;
        if (own.field == root.key)
            return Match::OneByKey;
        // Compared with a number, a text is converted, so both '1' and '01' would match.
        const bool isConverted = Ado::IsText(own.type) && !Ado::IsText(other.type);
        return !isConverted && m_schema.FindTable(root.table)->Find(own.field)->unique
                   ? Match::OneByUniqueField
                   : Match::Many;
    };
    const Typed left = Write(on.arguments[0], scope);
    const Typed right = Write(on.arguments[1], scope);
    // Either side of the equals sign may hold the field of the joined table, so both directions
    // are tried.
    return std::max(match(left, right), match(right, left));
}

}  // namespace Jet
