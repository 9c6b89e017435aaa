#pragma once

#include "commands/menurecords.h"

/// Updates the menus of tables and reports to have one item, with its current caption, for each
/// table and report in the database. Items that users added stay, and missing commands at the ends
/// of these menus are restored. Returns whether anything but those commands changed.
bool ReviewListedObjects(MenuRecords& menu, bool administrator);
