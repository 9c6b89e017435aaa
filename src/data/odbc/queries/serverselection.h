#pragma once

#include "data/connection.h"
#include "data/jet/translator.h"
#include "data/odbc/queries/columnsread.h"
#include "data/odbc/servertexts.h"

/// All that is known about a SELECT before it runs. It is valid for every SELECT of the same shape.
struct ServerSelection {
    QueryDescription description;
    std::vector<Jet::SourceTable> sources;
    /// For each source, the index of the column that contains its key, or -1.
    std::vector<int> keyColumns;
    /// The name that the first table's key has in FROM, before any alias.
    QString keyName;
    /// Null when the SQL can't be parsed. Such a query has no sources.
    std::shared_ptr<const Jet::Query> query;
    std::optional<QueryReads> reads;

    /// Combines the server's description with the analysis of the query.
    static ServerSelection From(const std::vector<ServerColumn>& described,
                                std::shared_ptr<const Jet::Query> query,
                                const ServerCatalogue& catalogue);

    /// Returns the index of the column that contains the counter of the first table, or -1.
    int KeyColumn() const { return description.updatable ? keyColumns.front() : -1; }
};
