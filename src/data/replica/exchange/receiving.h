#pragma once

#include "data/replica/replica.h"

class Database;

namespace Replica {

/// Seals a member in a transaction of its own, so that no stamp leaves the file before it is stored
/// there.
void SealForGiving(Connection& giver);

/// One direction of an exchange: `receiver` takes the structure and the rows of `giver`, which
/// `SealForGiving` has prepared and which stays unchanged. The caller holds a transaction of the
/// receiver. Returns the number of conflicts.
int Receive(Database& receiver, Connection& giver, const Progress& progress);

/// Returns the query for the rows of a table that meet its filters, or an empty text when it has
/// none.
QString FilteredQuery(const QString& table, const std::vector<Filter>& filters);

}  // namespace Replica
