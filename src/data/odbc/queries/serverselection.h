#pragma once

#include "data/connection.h"
#include "data/jet/translator.h"
#include "data/odbc/queries/columnsread.h"
#include "data/odbc/servertexts.h"

/// All that is known of a SELECT before it runs. It holds for every text of the same shape.
struct ServerSelection {
    QueryDescription description;
    std::vector<Jet::SourceTable> sources;
    /// For each source, the column that shows its key, or -1.
    std::vector<int> keyColumns;
    /// The name that the first table's key has in FROM, before any alias.
    QString keyName;
    /// Null when the text is beyond the Jet parser. Such a query has no sources.
    std::shared_ptr<const Jet::Query> query;
    std::optional<QueryReads> reads;

    /// Joins the server's description with what the query's own text tells.
    static ServerSelection From(const std::vector<ServerColumn>& described,
                                std::shared_ptr<const Jet::Query> query,
                                const ServerCatalogue& catalogue);

    /// Returns the column that shows the counter of the first table, or -1.
    int KeyColumn() const { return description.updatable ? keyColumns.front() : -1; }
};
