/*
 * Collects the tables that a parsed query reads and the names that occur in it, and then returns
 * each column of those tables whose name occurred. The walk goes through sources, conditions,
 * groups, sort items, sub-selects and the text of views, adding to the same sets. Names are not
 * resolved to a table, so the result can hold too many columns. Once anything can't be followed, a
 * flag is set that no later step clears, and the whole answer is empty.
 */
#include "data/odbc/queries/columnsread.h"

#include "data/odbc/catalogue/servercatalogue.h"
#include "util/values/compare.h"

#include <algorithm>
#include <set>

namespace {

/// Returns whether the server compares the name just as this program does. It ignores blanks at the
/// end, and its collation may ignore accents, widths and whole characters.
bool IsOrdinaryName(const QString& name) {
    // Printable ASCII, the Russian letters and "№" pass. A name with "é" or a blank at its end
    // does not.
    const auto isOrdinary = [](QChar c) {
        return (c >= u' ' && c <= u'~') || (c >= u'А' && c <= u'я') ||
               QStringView(u"Ёё№").contains(c);
    };
    return !name.endsWith(u' ') && std::ranges::all_of(name, isOrdinary);
}

class ReadsFinder {
public:
    explicit ReadsFinder(const ServerCatalogue& catalogue) : m_catalogue(catalogue) {}

    std::optional<QueryReads> Find(const Jet::Query& query) {
        Walk(query);
        if (m_isUnknown)
            return {};
        QueryReads reads;
        for (const SchemaTable* table : m_tables) {
            reads.tables += table->name;
            for (const SchemaColumn& column : table->columns) {
                // With the tables Orders and Customers and the name "id", the Id columns of both
                // are returned. A table under a star gives all its columns, since their names need
                // not occur in the query.
                if (m_wholeTables.contains(table) || m_names.contains(column.name.toCaseFolded()))
                    reads.columns.push_back({table->name, column.name});
            }
        }
        return reads;
    }

private:
    void Walk(const Jet::Query& query) {
        for (const Jet::Select& select : query.selects) {
            // The stars are gathered before FROM is walked, because each table there must know
            // whether one of them covers it.
            QStringList stars;
            for (const Jet::SelectItem& item : select.items) {
                if (item.expression.kind == Jet::Expression::Kind::Star)
                    stars += item.expression.qualifier;
                Walk(item.expression);
            }
            // In a sub-select, "t.*" may mean a table of an outer query.
            for (const QString& qualifier : stars)
                m_isUnknown |= !select.from || !Offers(*select.from, qualifier);
            if (select.from)
                Walk(*select.from, stars);
            for (const auto* condition : {&select.where, &select.having}) {
                if (*condition)
                    Walk(**condition);
            }
            for (const Jet::Expression& group : select.groupBy)
                Walk(group);
        }
        for (const Jet::SortItem& item : query.orderBy)
            Walk(item.expression);
    }

    // An alias hides the name of its table: for "Orders AS o", "o.*" fits and "Orders.*" does not.
    // A star without a qualifier fits every source.
    static bool Offers(const Jet::Source& source, const QString& qualifier) {
        if (source.kind == Jet::Source::Kind::Join)
            return Offers(source.sides[0], qualifier) || Offers(source.sides[1], qualifier);
        return qualifier.isEmpty() ||
               Values::SameText(qualifier, source.alias.isEmpty() ? source.name : source.alias);
    }

    void Walk(const Jet::Source& source, const QStringList& stars) {
        for (const Jet::Source& side : source.sides)
            Walk(side, stars);
        if (source.on)
            Walk(*source.on);
        // The stars are not handed on to a sub-select or view. Its own query is walked in full,
        // whichever of its columns the outer query takes.
        if (source.query)
            Walk(*source.query);
        if (source.kind != Jet::Source::Kind::Table)
            return;

        if (const SchemaTable* table = m_catalogue.FindTable(source.name)) {
            // A table used twice is listed once, but a star on its second alias must still mark it
            // as whole.
            if (std::ranges::count(m_tables, table) == 0)
                m_tables.push_back(table);
            if (std::ranges::any_of(stars, [&](const QString& of) { return Offers(source, of); }))
                m_wholeTables.insert(table);
            return;
        }
        // A name that is neither table nor view, or a view without a parsed query, may read
        // anything. Each view is entered before it is walked, so views that use each other end the
        // recursion.
        const SchemaView* view = m_catalogue.FindView(source.name);
        if (!view || !view->query)
            m_isUnknown = true;
        else if (m_views.insert(view->name).second)
            Walk(*view->query);
    }

    void Walk(const Jet::Expression& expression) {
        if (expression.kind == Jet::Expression::Kind::Column || expression.bare) {
            m_names.insert(expression.name.toCaseFolded());
            // The server might match such a name with a column that the comparison in Find would
            // miss.
            m_isUnknown |= !IsOrdinaryName(expression.name);
        }
        // In a view of the server, "text" is a name.
        if (expression.value.typeId() == QMetaType::QString)
            m_names.insert(expression.value.toString().toCaseFolded());
        for (const Jet::Expression& argument : expression.arguments)
            Walk(argument);
        if (expression.query)
            Walk(*expression.query);
    }

    const ServerCatalogue& m_catalogue;
    std::vector<const SchemaTable*> m_tables;
    std::set<const SchemaTable*> m_wholeTables;
    std::set<QString> m_views;
    std::set<QString> m_names;
    bool m_isUnknown = false;
};

}  // namespace

std::optional<QueryReads> FindReads(const Jet::Query& query, const ServerCatalogue& catalogue) {
    return ReadsFinder(catalogue).Find(query);
}
