#pragma once

#include "util/product.h"

#include <QString>

/// Checks the structure when an administrator opens the database and the last check without a
/// finding is a week old or was another version's. This is what the opening calls.
void CheckDbStructureWhenDue(const QString& running = ProductVersion);

/// Drops settings of fields that are gone, repairs what other programs changed in tables and views,
/// and tells the administrator what remains. True when it ran and found nothing. The same database
/// is checked once a run.
bool CheckDbStructure();
