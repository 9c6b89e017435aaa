#pragma once

#include "commands/menurecords.h"

/// Gives the menus of tables and reports an item for each one that the open database has, with its
/// caption of today, and for no other. What else users put there stays. True when it changed
/// anything but the commands at their ends, which are put back where they are missing.
bool ReviewListedObjects(MenuRecords& menu, bool administrator);
