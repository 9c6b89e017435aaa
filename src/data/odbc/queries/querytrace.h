#pragma once

#include "data/jet/translator.h"

class ServerCatalogue;

/// Where the columns of a query come from, through views and sub-selects. A server tells the table
/// of a column too, but not which of two uses of that table it is; a write by the wrong one's key
/// would change another record.
struct QueryTrace {
    struct Column {
        QString name;
        QString qualifier;  ///< The name or alias in FROM that it is taken from.
        /// The stored column. Both are empty when it is calculated or can't be traced.
        QString table;
        QString field;
        int source = -1;       ///< The place in `sources`, or -1 when no one row stands behind it.
        QString nameInSource;  ///< Its name before an alias replaced it.
    };

    std::vector<Column> columns;
    /// In the order of FROM. A view that can't be parsed stands here itself, without a key.
    std::vector<Jet::SourceTable> sources;
    /// True when there are no groups, totals, DISTINCT or UNION.
    bool isPlain = false;
};

QueryTrace TraceQuery(const Jet::Query& query, const ServerCatalogue& catalogue);
