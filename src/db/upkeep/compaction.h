#pragma once

#include <QStringList>

struct CompactOptions {
    /// Reopens the database afterwards. It is off when the program ends.
    bool reconnect = true;
    bool confirm = false;
    bool tellSuccess = false;
};
/// Rewrites the open database without its unused space. It needs exclusive use and closes all
/// windows but the main one. Returns true when the database is compacted and open again. A failure
/// is reported and leaves the file unchanged. On a server it does nothing.
bool CompactDb(const CompactOptions& options = {});

/// Deletes all rows of the tables and the users' filters for them, restarts their counters at 1,
/// and shows the outcome. Asks first, with the number of records. It needs exclusive use. Returns
/// false when nothing was deleted.
bool ClearDb(const QStringList& tables);
