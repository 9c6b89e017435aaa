#pragma once

#include "util/files/outputfile.h"

// Exports and reports that are only to be looked at are files "temp_…" in the data folder.

/// Returns the permission to write such a file, which `DeleteTempFiles` will delete. An older one
/// of this name is replaced.
OutputFile TempFile(const QString& name);

/// Deletes the temporary files of this run, since they show patients' data. Those of other runs,
/// which may still be in use, go after 24 hours. All databases stay.
void DeleteTempFiles();
