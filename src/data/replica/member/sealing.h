#pragma once

#include "data/replica/member/layout.h"

namespace Replica {

/// Turns each mark into one more stamp of its row. The caller holds a transaction.
void Seal(Database& file);

/// Brings the ids up to date after a change of the master's structure, and enters the rows of the
/// tables that are new to the set.
void AdoptStructure(Database& master);

}  // namespace Replica
