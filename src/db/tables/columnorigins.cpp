#include "db/tables/columnorigins.h"

#include "data/jet/parser.h"
#include "db/tables/tables.h"
#include "sql/server/outline.h"
#include "sql/text/sqltext.h"
#include "util/values/compare.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace {

using Columns = std::vector<ColumnOrigin>;
using Described = std::vector<Jet::ResultColumn>;
using Jet::Expression;

/// One table, view or sub-select of a FROM clause.
struct Source {
    QString name;   ///< The name by which the query refers to it.
    QString table;  ///< Empty for a sub-select.
    Columns columns;
};

struct FromClause {
    std::vector<Source> sources;
    /// The comparisons with "=" that join the sources.
    std::vector<const Expression*> equalities;
};

Columns Trace(const Jet::Query& query, const QString& baseTable);

void Append(std::vector<StoredField>& to, const std::vector<StoredField>& from) {
    to.insert(to.end(), from.begin(), from.end());
}

const ColumnOrigin* Find(const Columns& columns, const QString& name) {
    const auto found = std::ranges::find_if(
        columns, [&](const ColumnOrigin& each) { return Values::SameText(each.name, name); });
    return found == columns.end() ? nullptr : &*found;
}

bool Covers(const Source& source, const Expression& reference) {
    return reference.qualifier.isEmpty() || Values::SameText(reference.qualifier, source.name);
}

struct FoundColumn {
    const Source* source = nullptr;
    const ColumnOrigin* column = nullptr;
};

FoundColumn Find(const FromClause& from, const Expression& reference) {
    if (reference.kind != Expression::Kind::Column)
        return {};
    for (const Source& source : from.sources) {
        if (!Covers(source, reference))
            continue;
        if (const ColumnOrigin* column = Find(source.columns, reference.name))
            return {&source, column};
    }
    return {};
}

void AddEqualities(const Expression& condition, FromClause& from) {
    if (condition.kind != Expression::Kind::Operation)
        return;
    if (condition.op == Jet::Operator::Equal)
        from.equalities.push_back(&condition);
    if (condition.op == Jet::Operator::And)
        for (const Expression& part : condition.arguments)
            AddEqualities(part, from);
}

void AddSources(const Jet::Source& source, FromClause& from) {
    for (const Jet::Source& side : source.sides)
        AddSources(side, from);
    if (source.on)
        AddEqualities(*source.on, from);
    if (source.kind == Jet::Source::Kind::Subselect)
        from.sources.push_back({source.alias, {}, Trace(*source.query, {})});
    else if (source.kind == Jet::Source::Kind::Table)
        from.sources.push_back({source.alias.isEmpty() ? source.name : source.alias, source.name,
                                GetColumnOrigins(source.name)});
}

/// Makes the columns of a joined source write the foreign key that leads to it. Only a source that
/// is found by its counter is surely a mere lookup; any other may be written itself too.
void WriteForeignKey(Source& joined, const FromClause& from) {
    for (const Expression* equality : from.equalities) {
        FoundColumn own = Find(from, equality->arguments[0]);
        FoundColumn other = Find(from, equality->arguments[1]);
        if (other.source == &joined)
            std::swap(own, other);
        if (own.source != &joined || !other.source || other.source == &joined)
            continue;
        const bool isLookup = std::ranges::any_of(own.column->shows, [](const StoredField& key) {
            return GetFieldType(key.table, key.field).counter;
        });
        for (ColumnOrigin& column : joined.columns) {
            if (isLookup)
                column.writes.clear();
            Append(column.writes, other.column->writes);
        }
        return;
    }
}

FromClause ReadFromClause(const Jet::Select& select, const QString& baseTable) {
    FromClause from;
    if (!select.from)
        return from;
    AddSources(*select.from, from);
    if (select.where)
        AddEqualities(*select.where, from);
    auto base = std::ranges::find_if(from.sources, [&](const Source& source) {
        return !source.table.isEmpty() && GetBaseTable(source.table) == baseTable;
    });
    if (base == from.sources.end())
        base = from.sources.begin();
    for (Source& source : from.sources)
        if (&source != &*base)
            WriteForeignKey(source, from);
    return from;
}

/// `earlier` holds the items before this one, which it may name by their aliases.
ColumnOrigin TraceItem(const Jet::SelectItem& item, const FromClause& from,
                       const Columns& earlier) {
    const Expression& expression = item.expression;
    ColumnOrigin origin;
    if (expression.kind == Expression::Kind::Subselect) {
        origin = Trace(*expression.query, {}).at(0);
    } else if (expression.kind == Expression::Kind::Column) {
        const ColumnOrigin* column = Find(from, expression).column;
        column = column ? column : Find(earlier, expression.name);
        origin = column ? *column : ColumnOrigin();
    }
    origin.name = item.alias.isEmpty() ? origin.name : item.alias;
    return origin;
}

Columns Trace(const Jet::Select& select, const QString& baseTable) {
    const FromClause from = ReadFromClause(select, baseTable);
    Columns columns;
    for (const Jet::SelectItem& item : select.items) {
        if (item.expression.kind != Expression::Kind::Star) {
            columns.push_back(TraceItem(item, from, columns));
            continue;
        }
        for (const Source& source : from.sources)
            if (Covers(source, item.expression))
                columns.insert(columns.end(), source.columns.begin(), source.columns.end());
    }
    return columns;
}

/// A column of a union has the origins of all its branches.
Columns Trace(const Jet::Query& query, const QString& baseTable) {
    Columns columns = Trace(query.selects.front(), baseTable);
    for (size_t branch = 1; branch < query.selects.size(); ++branch) {
        const Columns more = Trace(query.selects[branch], baseTable);
        for (size_t i = 0; i < columns.size(); ++i) {
            Append(columns[i].shows, more.at(i).shows);
            Append(columns[i].writes, more.at(i).writes);
        }
    }
    return columns;
}

/// Returns every field that the text may show: those that it names, or all when it has a star, of
/// the tables and views that it names.
std::vector<StoredField> FieldsNamedIn(const QString& sql) {
    const SqlText text(sql);
    bool hasStar = false;
    QStringList words;
    for (size_t i = 0; i < text.Size(); ++i) {
        words += text.Value(i);
        hasStar |=
            text.IsSymbol(i, u"*") && (text.IsSymbol(i + 1, u",") || text.IsWord(i + 1, u"FROM"));
    }
    // A word may only look like the name of a view, even of the one that is being read.
    static QStringList beingRead;
    std::vector<StoredField> fields;
    for (const CatalogueTable& table : CDb::Instance().Cat().Tables()) {
        if (!words.contains(table.name, Qt::CaseInsensitive) || beingRead.contains(table.name))
            continue;
        const QScopedValueRollback reading(beingRead, beingRead + QStringList(table.name));
        for (const ColumnOrigin& column : GetColumnOrigins(table.name))
            if (hasStar || words.contains(column.name, Qt::CaseInsensitive))
                Append(fields, column.shows);
    }
    return fields;
}

/// Takes the names from the database, which makes some of them up, and the stored fields too: it
/// also follows a reference from a sub-select to the query around it.
Columns Completed(Columns columns, const Described& described) {
    columns.resize(described.size());
    for (size_t i = 0; i < columns.size(); ++i) {
        columns[i].name = described[i].name;
        if (columns[i].shows.empty() && !described[i].table.isEmpty())
            columns[i].shows = columns[i].writes = {{described[i].table, described[i].field}};
    }
    return columns;
}

/// A server also runs texts that our parser can't read; `query` is null then. A column that the
/// server can't trace either counts as showing all that the text names.
Columns OriginsOf(const QString& sql, const Jet::Query* query, const QString& baseTable,
                  const Described& described) {
    const Columns traced = query ? Trace(*query, baseTable) : Columns();
    if (query && traced.size() == described.size())
        return Completed(traced, described);
    // On a server, the star of a view keeps the columns that it stood for when the view was made.
    Columns columns = Completed({}, described);
    for (ColumnOrigin& column : columns) {
        if (const ColumnOrigin* found = Find(traced, column.name)) {
            Append(column.shows, found->shows);
            column.writes = found->writes;
        } else if (column.shows.empty()) {
            column.shows = FieldsNamedIn(sql);
        }
    }
    return columns;
}

/// A column of a view may show several fields, when that is a UNION.
std::vector<StoredField> StoredOnly(std::vector<StoredField> fields) {
    const Catalogue catalogue(CDb::Instance().Con());
    std::erase_if(fields, [&](const StoredField& each) { return catalogue.FindView(each.table); });
    return fields;
}

/// Collects the pairs of fields that a query compares with "=" to find rows of one table for those
/// of another, in its joins and in the conditions of its sub-selects.
class JoinSearch {
public:
    /// `around` holds the sources of the queries that a sub-select stands in.
    void Search(const Jet::Query& query, const std::vector<Source>& around = {}) {
        for (const Jet::Select& select : query.selects) {
            if (!select.from)
                continue;
            SearchSource(*select.from);
            FromClause from = ReadFromClause(select, {});
            from.sources.insert(from.sources.end(), around.begin(), around.end());
            for (const Expression* equality : from.equalities)
                Add(Find(from, equality->arguments[0]), Find(from, equality->arguments[1]));
            for (const Jet::SelectItem& item : select.items)
                SearchExpression(item.expression, from.sources);
            if (select.where)
                SearchExpression(*select.where, from.sources);
        }
    }
    const std::vector<JoinedFields>& Found() const { return m_found; }

private:
    void SearchSource(const Jet::Source& source) {
        if (source.query)
            Search(*source.query);
        for (const Jet::Source& side : source.sides)
            SearchSource(side);
    }
    void SearchExpression(const Expression& expression, const std::vector<Source>& around) {
        if (expression.query)
            Search(*expression.query, around);
        for (const Expression& part : expression.arguments)
            SearchExpression(part, around);
    }
    void Add(FoundColumn first, FoundColumn second) {
        if (!first.source || !second.source || first.source == second.source)
            return;
        if (first.source > second.source)
            std::swap(first, second);
        for (const StoredField& one : StoredOnly(first.column->shows))
            for (const StoredField& other : StoredOnly(second.column->shows))
                m_found.push_back({one, other});
    }

    std::vector<JoinedFields> m_found;
};

std::optional<Jet::Query> ParseOutline(const QString& sql) {
    try {
        return std::get<Jet::Query>(Jet::Parse(Jet::Tokens(OutlineAsJet(sql))));
    } catch (const DbError&) {
        return {};
    }
}

}  // namespace

std::vector<ColumnOrigin> GetColumnOrigins(const QString& table) {
    Connection& connection = CDb::Instance().Con();
    const ReadLock lock(connection);
    // A view that refers to itself has no columns, so the recursion ends here.
    const Described described = ColumnsOf(table);
    const SchemaView* view = Catalogue(connection).FindView(table);
    if (!view || described.empty())
        return Completed({}, described);
    Columns columns = OriginsOf(view->text, view->query.get(), GetBaseTable(view->name), described);
    for (ColumnOrigin& column : columns) {
        column.shows.push_back({view->name, column.name});
        column.writes.push_back({view->name, column.name});
    }
    return columns;
}

std::vector<ColumnOrigin> GetQueryColumnOrigins(const QString& query) {
    Connection& connection = CDb::Instance().Con();
    const ReadLock lock(connection);
    const Described described = connection.Describe(query).columns;
    const std::optional<Jet::Query> parsed = ParseOutline(query);
    return OriginsOf(query, parsed ? &*parsed : nullptr, {}, described);
}

std::vector<JoinedFields> GetJoinedFields(const QString& view) {
    Connection& connection = CDb::Instance().Con();
    const ReadLock lock(connection);
    JoinSearch search;
    const SchemaView* found = Catalogue(connection).FindView(view);
    if (found && found->query)
        search.Search(*found->query);
    else if (const std::optional<Jet::Query> outline =
                 found ? ParseOutline(found->text) : std::nullopt)
        search.Search(*outline);
    return search.Found();
}
