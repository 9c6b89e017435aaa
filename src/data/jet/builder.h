#pragma once

#include "data/jet/syntax.h"
#include "data/jet/typed.h"

#include <QStringList>

#include <optional>
#include <vector>

class Schema;

namespace Jet {

/// A column under the name that reaches it.
struct Column {
    QString name;
    Typed value;
};

/// One table, view or sub-select of a FROM under its name or alias.
struct Place {
    QString name;
    std::vector<Column> columns;
};

/// ORDER BY, ready to write.
struct Order {
    QByteArray key;
    bool descending = false;
};

/// One stored table in a FROM. Its alias is unique in the whole statement, so the text of its
/// columns can stand anywhere below.
struct StoredSource {
    QString table;
    QString key;
    QByteArray alias;
    /// The condition that finds its row from the other sources; empty unless they determine it.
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

/// A FROM, or one side of a join, with simple views put in the place of their names.
struct From {
    QByteArray head;               ///< the first table
    std::vector<JoinClause> tail;  ///< what is joined to it
    /// `tail` only looks up rows by keys that the tables before it hold.
    bool lookUpsOnly = true;
    std::vector<Place> places;
    /// Conditions of views that still have to be written, into WHERE or into an outer join's ON.
    std::vector<QByteArray> conditions;
    /// Those of them that join its tables.
    std::vector<QByteArray> joins;
    /// Not Null when this side has a row.
    QByteArray present;
    /// The order of a view, for a query that has none.
    std::vector<Order> order;
    /// Places in `Level::sources`, each behind those that determine it.
    std::vector<int> sources;

    QByteArray Text() const;
    /// Returns the text without the optional joins that `rest`, the remainder of the statement,
    /// doesn't use. SQLite drops them itself only in queries without totals.
    QByteArray TextFor(const QByteArray& rest) const;
};

/// What one SELECT, with the views put into it, reads.
struct Level {
    std::vector<StoredSource> sources;
    /// Something in FROM is no stored table: a view with groups, a UNION.
    bool derived = false;
    /// A sub-select stands in FROM or among the items.
    bool subselects = false;
};

/// One SELECT in parts.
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

    /// The whole SELECT with these items.
    QByteArray Text(const std::vector<QByteArray>& selected) const;
};

/// A query that stands inside another one.
struct Derived {
    QByteArray text;  ///< its columns are named c0, c1, ...
    std::vector<Column> columns;
    /// By further columns o0, o1, ... when the order was asked for outside.
    std::vector<Order> order;
};

/// Where the order of an inner query is wanted. SQLite drops it under a join, so a view hands it
/// to the query around it.
enum class Ordered { Never, Inside, Outside };

/// What a name can mean at one place of a statement.
struct Scope {
    const std::vector<Place>* places = nullptr;
    Scope* outer = nullptr;
    /// The items, by whose aliases later items and conditions may call them.
    const Select* select = nullptr;
    std::vector<Column> outputs = {};
    /// Aliases being looked up: one that leads back to itself is an error.
    std::vector<const SelectItem*> resolving = {};
    /// Columns named outside totals: each must be grouped by.
    std::vector<Column>* loose = nullptr;
};

/// Looks names up and writes SQLite's text, one statement long.
class Builder {
public:
    /// `literals`: how many literals are bound; the fixed parameters come behind them.
    Builder(const Schema& schema, int literals) : m_schema(schema), m_literals(literals) {}

    Block BuildSelect(const Select& select, const std::vector<SortItem>& orderBy,
                      Scope* outer = nullptr);
    Derived BuildDerived(const Query& query, Scope* outer, Ordered ordered);
    From BuildFrom(const Source& source, Scope* outer, Level& level);
    Typed Write(const Expression& expression, Scope& scope);

    /// Literals of a text that follows the statement's own are numbered behind these.
    void SetFirstLiteral(int first) { m_firstLiteral = first; }
    QByteArray FixedParameter(int fixed) const;

    /// Tables that FROM leads to, and all that are read.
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
    /// Turns a side whose views hold conditions into a sub-select: a full join keeps the rows of
    /// both sides, so they can stand neither in ON nor in WHERE.
    void Enclose(From& side, Level& level);
    From Joined(From kept, From other, Source::Join join, const Expression* on, Scope& scope,
                Level& level);
    /// How many rows of a joined table can meet an ON, from the weakest promise to the strongest.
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
    /// Here, then in the queries around.
    std::optional<Typed> FindColumn(const QString& qualifier, const QString& name, Scope& scope);
    std::optional<Typed> Resolve(const QString& qualifier, const QString& name, Scope& scope);

    void Read(const QString& table);

    const Schema& m_schema;
    int m_literals;
    int m_firstLiteral = 0;
    int m_aliases = 0;
    int m_subselectDepth = 0;
    /// Views being put in: their literals are written out, and none may lead back to itself.
    QStringList m_views;
    QStringList m_tables;
    QStringList m_reads;
};

/// Whether a total stands in it, sub-selects apart.
bool HasTotal(const Expression& expression);
/// Whether a sub-select stands in it.
bool HasSubselect(const Expression& expression);

}  // namespace Jet
