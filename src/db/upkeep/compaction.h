#pragma once

#include <QStringList>

struct CompactOptions {
    /// Off when the program ends: the database then stays closed.
    bool reconnect = true;
    bool confirm = false;
    bool tellSuccess = false;
};
/// Writes the open database anew without its gaps. Nobody else may have it open, and all windows
/// but the main one close. True when it was done and the database is open again; whatever fails is
/// told, and leaves the file as it was.
bool CompactDb(const CompactOptions& options = {});

/// Deletes all rows of the tables, and the filters that users kept for them. Their counters start
/// at 1 again. Nobody else may have the database open. Tells the user what became of it, and
/// returns false when nothing was deleted.
bool ClearDb(const QStringList& tables);
