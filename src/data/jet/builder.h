#pragma once

#include "data/jet/syntax.h"
#include "data/jet/totals.h"
#include "data/jet/typed.h"

#include <QStringList>

#include <optional>
#include <vector>

class Schema;

namespace Jet {

/// A column with the name by which the statement can use it.
struct Column {
    QString name;
    Typed value;
};

/// A table, view or sub-select in a FROM, with its name or alias.
struct Place {
    QString name;
    std::vector<Column> columns;
};

/// One item of an ORDER BY in SQLite's SQL.
struct Order {
    QByteArray key;
    bool descending = false;
};

/// A stored table in a FROM. Its alias is unique in the whole statement, so its columns can be used
/// anywhere in the statement.
struct StoredSource {
    QString table;
    QString key;
    QByteArray alias;
    /// The condition by which the rows of the other sources determine this one's. Empty when they
    /// don't.
    QByteArray determinedBy;

    QByteArray KeyText() const;
};

/// One JOIN of a FROM, with its ON if it has one.
struct JoinClause {
    QByteArray text;
    /// Set for a left join that finds at most one row: the alias of its table. Such a join neither
    /// adds nor removes rows, so a statement that reads none of its columns can leave it out.
    QByteArray optionalAlias = {};
};

/// A FROM, or one side of a join, in which simple views are replaced by their tables.
struct From {
    QByteArray head;               ///< the first table
    std::vector<JoinClause> tail;  ///< the tables that are joined to it
    /// True when `tail` only looks up rows by keys that the tables before it contain.
    bool lookUpsOnly = true;
    std::vector<Place> places;
    /// Conditions of views that still have to be added to WHERE, or to the ON of an outer join.
    std::vector<QByteArray> conditions;
    /// Those of the conditions that join its tables.
    std::vector<QByteArray> joins;
    /// An expression that is not Null when this side has a row.
    QByteArray present;
    /// The order of a view, which is used when the query has none.
    std::vector<Order> order;
    /// Indexes in `Level::sources`. Each comes after those that determine it.
    std::vector<int> sources;

    QByteArray Text() const;
    /// Returns the text without the optional joins that `rest`, the remainder of the statement,
    /// doesn't use. SQLite drops them itself only in queries without totals.
    QByteArray TextFor(const QByteArray& rest) const;
};

/// The tables that a SELECT reads, including those of its views.
struct Level {
    std::vector<StoredSource> sources;
    /// True when FROM contains something other than a stored table, such as a view with groups or a
    /// UNION.
    bool derived = false;
    /// True when FROM contains a sub-select.
    bool subselects = false;
};

/// The parts of a SELECT.
struct Block {
    std::vector<Column> items;
    Level level;
    std::optional<From> from;
    QByteArray where;
    std::vector<QByteArray> groupBy;
    QByteArray having;
    std::vector<Order> order;
    std::optional<int> top;
    bool distinct = false;
    bool aggregate = false;

    /// Returns the whole SELECT with these items.
    QByteArray Text(const std::vector<QByteArray>& selected) const;
};

/// A query inside another one.
struct Derived {
    QByteArray text;  ///< its columns are named c0, c1, ...
    std::vector<Column> columns;
    /// The order, by additional columns o0, o1, ..., when the outer query has to apply it.
    std::vector<Order> order;
};

/// Where the order of an inner query is applied. SQLite ignores it when the query is joined, so a
/// view passes it to the outer query.
enum class Ordered { Never, Inside, Outside };

/// The names that can be used at one place of a statement.
struct Scope {
    const std::vector<Place>* places = nullptr;
    Scope* outer = nullptr;
    /// The select list, whose aliases can be used in later items and in conditions.
    const Select* select = nullptr;
    std::vector<Column> outputs = {};
    /// The aliases that are being resolved. One that refers to itself is an error.
    std::vector<const SelectItem*> resolving = {};
    /// Collects columns that are used outside totals. Each must be in GROUP BY.
    std::vector<Column>* loose = nullptr;
};

/// Resolves names and writes SQLite's SQL for one statement.
class Builder {
public:
    /// `literals` is the number of bound literals. Parameters such as the present time come after
    /// them.
    Builder(const Schema& schema, int literals) : m_schema(schema), m_literals(literals) {}

    Block BuildSelect(const Select& select, const std::vector<SortItem>& orderBy,
                      Scope* outer = nullptr);
    Derived BuildDerived(const Query& query, Scope* outer, Ordered ordered);
    From BuildFrom(const Source& source, Scope* outer, Level& level);
    Typed Write(const Expression& expression, Scope& scope);

    /// Sets the number of the first literal, for a text that is appended to the statement.
    void SetFirstLiteral(int first) { m_firstLiteral = first; }
    QByteArray FixedParameter(int fixed) const;

    /// Returns the tables to which FROM leads. `Reads` returns all tables that are read.
    QStringList Tables() const { return m_tables; }
    QStringList Reads() const { return m_reads; }

private:
    // selects.cpp
    std::vector<Column> BuildItems(const Select& select, Scope& scope);
    std::vector<Order> BuildOrder(const std::vector<SortItem>& orderBy, Scope& scope);
    Derived BuildUnion(const Query& query, Scope* outer, Ordered ordered);
    void RequireGrouped(const std::vector<Column>& loose, const std::vector<QByteArray>& groupBy);

    // from.cpp
    From TableFrom(const Source& source, Level& level);
    From ViewFrom(const QString& name, const Query& query, Scope* outer, Level& level);
    From DerivedFrom(const QString& name, const Query& query, Scope* outer, Level& level);
    From JoinFrom(const Source& source, Scope* outer, Level& level);
    /// Turns a side whose views have conditions into a sub-select. A full join keeps the rows of
    /// both sides, so these conditions can't be in ON or WHERE.
    void Enclose(From& side, Level& level);
    From Joined(From kept, From other, Source::Join join, const Expression* on, Scope& scope,
                Level& level);
    /// How many rows of a joined table can match an ON, from the weakest guarantee to the
    /// strongest.
    enum class Match { Many, OneByUniqueField, OneByKey };
    /// Returns the match for the first table of `side`.
    Match FindMatch(const Expression& on, Scope& scope, const From& side, const Level& level);

    // expressions.cpp
    Typed WriteLiteral(const Expression& expression);
    Typed WriteOperation(const Expression& expression, Scope& scope);
    Typed WriteFunction(const Expression& expression, Scope& scope);
    Typed WriteTotal(const Expression& expression, Scope& scope);
    Typed WriteChoice(const Expression& expression, Scope& scope);
    Typed WriteQuery(const Expression& expression, Scope& scope);
    std::vector<Typed> WriteAll(const std::vector<Expression>& expressions, Scope& scope);
    /// Looks for the column here, then in the outer queries.
    std::optional<Typed> FindColumn(const QString& qualifier, const QString& name, Scope& scope);
    std::optional<Typed> Resolve(const QString& qualifier, const QString& name, Scope& scope);

    void Read(const QString& table);

    const Schema& m_schema;
    int m_literals;
    int m_firstLiteral = 0;
    int m_aliases = 0;
    int m_subselectDepth = 0;
    /// The views that are being expanded. Their literals are written out, and a view that contains
    /// itself is an error.
    QStringList m_views;
    QStringList m_tables;
    QStringList m_reads;
};

/// Returns whether the expression contains a sub-select.
bool HasSubselect(const Expression& expression);

}  // namespace Jet
