#pragma once

#include "util/product.h"

#include <QString>

/// Checks the structure if the user is an administrator and the last clean check is a week old or
/// was made by another version. It is called when a database is opened.
void CheckDbStructureWhenDue(const QString& running = ProductVersion);

/// Deletes the settings of missing fields, repairs what other programs changed in tables and views,
/// and reports the remaining problems. Returns true when it ran and found none. A database is
/// checked only once per run.
bool CheckDbStructure();
