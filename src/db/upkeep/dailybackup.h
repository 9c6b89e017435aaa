#pragma once

#include "db/upkeep/backup.h"

#include <optional>

// The backup that is made unasked when people leave a database: at the end of the program, or when
// they open another one. A copy holds every record, so it is left to those from whom no rule hides
// anything. Where users sign in, the first of them to leave makes the day's copy for all. The last
// of them in the database renews it, and so does everybody in whose folder it lies. On a server,
// administrators who have signed in alone make it, once a day.

struct DueBackup {
    BackupOptions options;
    bool asksFirst = false;
};

/// Returns what falls to the signed-in user, who is about to leave. The database must be open,
/// since its settings say what they want. While others lock it, this waits some seconds, and then
/// tells the user that no backup is made.
std::optional<DueBackup> PlanBackup();

/// Asks the user if that is wanted, makes the backup and notes the day. The database may be closed
/// by now.
void MakeDueBackup(const DueBackup& due);
