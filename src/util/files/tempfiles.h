#pragma once

/// Deletes the temporary files ("temp_…") that exports and other work left in the data folder.
/// Keeps those of the last 24 hours, which another program may still use, and all databases.
void DeleteTempFiles();
