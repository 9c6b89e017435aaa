#pragma once

#include "db/upkeep/backup.h"

#include <optional>

// The backups that are made unasked. One is due from the first change of records or structure after
// the last one (data/duecopy.h), and whoever may make it does so when he leaves the database, or
// when he opens it and is alone there, since nobody can save meanwhile. A copy holds every record,
// so it is left to those from whom no rule hides anything. On a server, administrators who have
// signed in alone make it, once a day, when they leave.

struct DueBackup {
    BackupOptions options;
    bool asksFirst = false;
};

/// Returns what falls to the signed-in user, who is about to leave. The database must be open,
/// since its settings say what they want. While others lock it, this waits some seconds, and then
/// tells the user that no backup is made.
std::optional<DueBackup> PlanBackup();

/// Asks the user if that is wanted, and makes the backup. A file may be closed by now.
void MakeDueBackup(const DueBackup& due);

/// Makes the backup while the system is shutting down, if the last one took less than two seconds,
/// or the file is small and nobody knows. Asks and tells nothing: otherwise it stays due.
void MakeQuickBackup();

/// Makes a backup of the open file, if one is due and nobody else works there. When that is not
/// possible for three days, the user is told. For the moments at which nobody can be typing: after
/// the opening, and on the next day when the program was left open.
void CatchUpOnBackup();
