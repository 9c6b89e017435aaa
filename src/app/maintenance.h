#pragma once

/// Closes the open database when the program ends. With `maintenance`, it is compacted if that is
/// due and backed up if the settings ask for it. Without, it is backed up only if that is quick,
/// and the user is asked and told nothing. A failed step is reported or skipped, and the others
/// still run.
void CloseDatabase(bool maintenance);
