#pragma once

#include <QString>

// Where users sign in, the backup at the end of the program is made once a day for all of them. A
// copy holds every record, so it is left to those from whom no rule hides anything.

/// Returns whether the backup falls to the signed-in user now. Always true where nobody signs in.
bool IsBackupDue();

/// Notes in the database, open or not, that today's backup is made.
void NoteBackup(const QString& database);
