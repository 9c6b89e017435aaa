#pragma once

#include "data/jet/syntax.h"
#include "data/storedcolumn.h"

#include <optional>
#include <vector>

class ServerCatalogue;

/// What a query may read anywhere, through views and sub-selects.
struct QueryReads {
    QStringList tables;
    /// A column counts when its table is read and its name occurs, even if that name means another
    /// table's column. So there may be too many, but none is missing.
    std::vector<StoredColumn> columns;
};

/// Returns nothing when the query uses something that can't be looked into, and so may read
/// anything.
std::optional<QueryReads> FindReads(const Jet::Query& query, const ServerCatalogue& catalogue);
