/*
 * Merges two accounts of one SELECT: the server's description of its result columns and the trace
 * of its parsed SQL. `ServerSelection::From` pairs them by position, takes types, counters and
 * origins from them and the catalogue, then completes the names. Last it decides whether the first
 * table's counter is among the columns, on which `KeyColumn` and the ability to update depend.
 */
#include "data/odbc/queries/serverselection.h"

#include "data/odbc/catalogue/servercatalogue.h"
#include "data/odbc/queries/querytrace.h"
#include "util/values/compare.h"

#include <QSet>

using namespace Qt::StringLiterals;

namespace {

Jet::ResultColumn ToResultColumn(const ServerColumn& told, const QueryTrace::Column& traced,
                                 const ServerCatalogue& catalogue) {
    const SchemaColumn type = catalogue.ColumnOfType(told.type, told.length);
    Jet::ResultColumn column{told.name,    type.type,    type.size,
                             traced.table, traced.field, traced.source};
    // If the two differ, the server is right, but the row from which the value comes is unknown.
    const bool agree =
        Values::SameText(told.table, traced.table) && Values::SameText(told.field, traced.field);
    // An empty `told.field` means that the server reported no origin, so the traced one stays.
    if (!told.field.isEmpty() && !agree) {
        column.table = told.table;
        column.field = told.field;
        // With -1, `From` can't take this column for the key of a traced source, even if it is a
        // counter.
        column.source = -1;
    }
    const SchemaTable* table = catalogue.FindTable(column.table);
    if (const SchemaColumn* stored = table ? table->Find(column.field) : nullptr) {
        column.counter = stored->counter;
        // The catalogue's type replaces the described one only while the sizes agree. With a
        // different size the value isn't stored in that form, and the described type stays.
        if (stored->size == column.size)
            column.type = stored->type;
    }
    return column;
}

/// Names the columns as a database in a file does: "Expr1000" for one without a name, "table.field"
/// for a repeated name.
void CompleteNames(std::vector<Jet::ResultColumn>& columns, const QueryTrace& trace) {
    // Holds case-folded names, so "ID" and "id" collide. For columns ID of a, ID of b and one
    // without a name, the results are "ID", "b.ID" and "Expr1000".
    QSet<QString> taken;
    int number = 1000;
    for (size_t i = 0; i < columns.size(); ++i) {
        QString& name = columns[i].name;
        const QString& qualifier = trace.columns[i].qualifier;
        if (taken.contains(name.toCaseFolded()) && !qualifier.isEmpty())
            name = qualifier + u'.' + name;
        // Also catches a qualified name that is itself taken. The number keeps counting across
        // columns, so if "Expr1000" is taken, "Expr1001" is tried next.
        while (name.isEmpty() || taken.contains(name.toCaseFolded()))
            name = u"Expr%1"_s.arg(number++);
        taken.insert(name.toCaseFolded());
    }
}

}  // namespace

ServerSelection ServerSelection::From(const std::vector<ServerColumn>& described,
                                      std::shared_ptr<const Jet::Query> query,
                                      const ServerCatalogue& catalogue) {
    QueryTrace trace = query ? TraceQuery(*query, catalogue) : QueryTrace();
    // Columns are paired by index below, so differing counts would attach origins to the wrong
    // columns. Empty entries keep every index valid, and the query no longer counts as plain.
    if (trace.columns.size() != described.size()) {
        trace.columns.assign(described.size(), {});
        trace.isPlain = false;
    }
    ServerSelection selection{.sources = trace.sources,
                              .keyColumns = std::vector(trace.sources.size(), -1),
                              .query = query,
                              .reads = query ? FindReads(*query, catalogue) : std::nullopt};
    QueryDescription& description = selection.description;
    for (const Jet::SourceTable& source : trace.sources) {
        if (catalogue.FindTable(source.name))
            description.tables += source.name;
    }
    for (int i = 0; i < int(described.size()); ++i) {
        const Jet::ResultColumn column = ToResultColumn(described[i], trace.columns[i], catalogue);
        // The first counter column of a source wins: if the columns 0 and 2 both show it, the key
        // column is 0.
        if (column.counter && column.source >= 0 && selection.keyColumns[column.source] < 0)
            selection.keyColumns[column.source] = i;
        if (!column.table.isEmpty())
            description.tables += column.table;
        description.columns.push_back(column);
    }
    CompleteNames(description.columns, trace);
    description.tables.removeDuplicates();
    description.keyed = trace.isPlain;
    // `isPlain` must be tested first, because a query that can't be parsed has no sources and
    // `front()` needs at least one.
    description.updatable = trace.isPlain && selection.keyColumns.front() >= 0;
    // `KeyColumn` reads `description.updatable`, so that must be set before this call.
    if (description.updatable)
        selection.keyName = trace.columns[selection.KeyColumn()].nameInSource;
    return selection;
}
