#pragma once

#include "db/upkeep/backup.h"

#include <optional>

// The backup that is made unasked when people leave a database: at the end of the program, or when
// they open another one. Where users sign in, it is made once a day for all of them. A copy holds
// every record, so it is left to those from whom no rule hides anything, and on a server to
// administrators.

struct DueBackup {
    BackupOptions options;
    bool asksFirst = false;
};

/// Returns what falls to the signed-in user now. The database must be open, since its settings say
/// what they want.
std::optional<DueBackup> PlanBackup();

/// Asks the user if that is wanted, makes the backup and notes the day. The database may be closed
/// by now.
void MakeDueBackup(const DueBackup& due);
