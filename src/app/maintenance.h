#pragma once

/// Closes the open database for the end of the program. `maintenance`: it is compacted when that is
/// due and backed up when the settings want it. What fails is told or passed over, and the rest is
/// done.
void CloseDatabase(bool maintenance);
