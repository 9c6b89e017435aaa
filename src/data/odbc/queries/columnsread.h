#pragma once

#include "data/jet/syntax.h"
#include "data/storedcolumn.h"

#include <optional>
#include <vector>

class ServerCatalogue;

/// The tables and columns that a query may read, including those in views and sub-selects.
struct QueryReads {
    QStringList tables;
    /// A column is included when its table is read and its name occurs, even if that name belongs
    /// to another table's column. So there may be too many, but none is missing.
    std::vector<StoredColumn> columns;
};

/// Returns null when a part of the query can't be analysed, so that it may read anything.
std::optional<QueryReads> FindReads(const Jet::Query& query, const ServerCatalogue& catalogue);
