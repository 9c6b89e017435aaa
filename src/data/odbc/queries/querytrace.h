#pragma once

#include "data/jet/translator.h"

class ServerCatalogue;

/// Finds the origin of a query's columns through views and sub-selects. The server returns the
/// table of a column too, but if the query uses that table twice, not which of the two it is.
/// Writing with the key of the wrong one would change another record.
struct QueryTrace {
    struct Column {
        QString name;
        QString qualifier;  ///< The name or alias in FROM that it is taken from.
        /// The stored column. Both are empty when it is calculated or can't be traced.
        QString table;
        QString field;
        int source = -1;       ///< The index in `sources`, or -1 when the value does not come from
                               ///< a single row.
        QString nameInSource;  ///< Its name before an alias replaced it.
    };

    std::vector<Column> columns;
    /// In the order of FROM. A view that can't be parsed is listed itself, without a key.
    std::vector<Jet::SourceTable> sources;
    /// True when there are no groups, totals, DISTINCT or UNION.
    bool isPlain = false;
};

QueryTrace TraceQuery(const Jet::Query& query, const ServerCatalogue& catalogue);
