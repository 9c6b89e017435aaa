/*
 * Works out from the inside to the outside which stored column each result column comes from.
 * Every source in FROM offers its columns, the select list picks among them, and a view or
 * sub-select repeats this one level deeper. The stored tables are appended to one shared list as
 * they are met, and a column refers to its table by the index there. A query that isn't plain, at
 * whatever level, cuts the link to single rows for its own columns and makes the whole trace not
 * plain.
 */
#include "data/odbc/queries/querytrace.h"

#include "data/jet/totals.h"
#include "data/odbc/catalogue/servercatalogue.h"
#include "util/values/compare.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <utility>

namespace {

using Column = QueryTrace::Column;
using Columns = std::vector<Column>;
using Kind = Jet::Expression::Kind;

/// The server allows no deeper nesting of views. The limit also stops the search when views use
/// each other.
constexpr int deepestView = 32;

// The query must have at least one SELECT, since the first is read before their number is tested.
bool IsPlain(const Jet::Query& query) {
    const Jet::Select& select = query.selects.front();
    return query.selects.size() == 1 && select.from && !select.distinct && !select.having &&
           select.groupBy.empty() &&
           std::ranges::none_of(select.items, Jet::HasTotal, &Jet::SelectItem::expression);
}

bool IsOf(const Column& column, const QString& qualifier) {
    return qualifier.isEmpty() || Values::SameText(column.qualifier, qualifier);
}

// The first match wins. A name that nothing offers gives a column with only that name and the
// source -1, just like a calculated one.
Column FindColumn(const Columns& columns, const QString& qualifier, const QString& name) {
    const auto found = std::ranges::find_if(columns, [&](const Column& column) {
        return IsOf(column, qualifier) && Values::SameText(column.name, name);
    });
    return found == columns.end() ? Column{.name = name} : *found;
}

Columns Selected(const Jet::Select& select, const Columns& offered) {
    const bool hasOneSource = select.from && select.from->kind != Jet::Source::Kind::Join;
    // In a join, "t.*, *" keeps both stars, so the columns of t come twice.
    bool hadStar = false;
    Columns columns;
    for (const auto& [expression, alias] : select.items) {
        if (expression.kind == Kind::Star) {
            // "t.*, *" shows the columns of t once.
            if (std::exchange(hadStar, true) && hasOneSource && expression.qualifier.isEmpty())
                continue;
            for (const Column& column : offered) {
                if (IsOf(column, expression.qualifier))
                    columns.push_back(column);
            }
            continue;
        }
        const bool isName = expression.kind == Kind::Column || expression.bare;
        // A calculated item still adds an empty column, so that positions agree with the result of
        // the server. An alias then replaces the name only; nameInSource keeps the old one.
        columns.push_back(isName ? FindColumn(offered, expression.qualifier, expression.name)
                                 : Column());
        if (!alias.isEmpty())
            columns.back().name = alias;
    }
    return columns;
}

class SourceTracer {
public:
    explicit SourceTracer(const ServerCatalogue& catalogue) : m_catalogue(catalogue) {}

    QueryTrace Trace(const Jet::Query& query) {
        // This call fills m_sources and m_isPlain, so it must come before both are copied into the
        // result.
        Columns columns = Of(query);
        return {std::move(columns), m_sources, m_isPlain};
    }

private:
    Columns Of(const Jet::Query& query) {
        const Jet::Select& first = query.selects.front();
        Columns columns = Selected(first, first.from ? Of(*first.from) : Columns());
        // The columns of a UNION are named by its first SELECT. The others are traced only to add
        // their tables to m_sources.
        for (size_t i = 1; i < query.selects.size(); ++i) {
            if (query.selects[i].from)
                Of(*query.selects[i].from);
        }
        if (!IsPlain(query)) {
            m_isPlain = false;
            // A row of a group, DISTINCT or UNION may stand for several stored rows. The table and
            // field stay known, but no key may be used for writing.
            for (Column& column : columns)
                column.source = -1;
        }
        return columns;
    }

    Columns Of(const Jet::Source& source) {
        if (source.kind == Jet::Source::Kind::Join) {
            Columns columns = Of(source.sides[0]);
            std::ranges::move(Of(source.sides[1]), std::back_inserter(columns));
            return columns;
        }
        Columns columns = source.query ? Of(*source.query) : OfTableOrView(source.name);
        // Each level overwrites these two, while table, field and source stay those of the
        // innermost level. If the view V is "SELECT Id AS No FROM Orders", then "SELECT No AS N
        // FROM V AS x" gives the name N, the qualifier x, the nameInSource No and the field Id of
        // Orders.
        for (Column& column : columns) {
            column.qualifier = source.alias.isEmpty() ? source.name : source.alias;
            column.nameInSource = column.name;
        }
        return columns;
    }

    Columns OfTableOrView(const QString& name) {
        const SchemaTable* stored = m_catalogue.FindTableOrView(name);
        const SchemaView* view = stored ? m_catalogue.FindView(name) : nullptr;
        Columns columns;
        if (stored && !view) {
            // The index is taken before the table is appended, so it is the place the table is
            // about to get.
            for (const SchemaColumn& column : stored->columns)
                columns.push_back(
                    {column.name, {}, stored->name, column.name, int(m_sources.size())});
            m_sources.push_back({stored->name, stored->key, !m_sources.empty()});
            return columns;
        }

        Columns inner;
        if (view && view->query && m_depth < deepestView) {
            const QScopedValueRollback deeper(m_depth, m_depth + 1);
            inner = Of(*view->query);
        } else {
            // This also happens to a name that the catalogue doesn't know and to a view nested too
            // deeply. Its columns then keep their names but have no origin.
            m_sources.push_back({name, {}, !m_sources.empty()});
            m_isPlain = false;
        }
        // On a server, the "*" of a view stands for the columns that existed when the view was
        // created.
        for (size_t i = 0; stored && i < stored->columns.size(); ++i)
            columns.push_back(FindColumn(inner, {}, stored->columns[i].name));
        return columns;
    }

    const ServerCatalogue& m_catalogue;
    std::vector<Jet::SourceTable> m_sources;
    bool m_isPlain = true;
    int m_depth = 0;
};

}  // namespace

QueryTrace TraceQuery(const Jet::Query& query, const ServerCatalogue& catalogue) {
    return SourceTracer(catalogue).Trace(query);
}
