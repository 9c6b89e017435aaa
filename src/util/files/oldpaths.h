#pragma once

#include <QString>

/// Tells the user where to choose another folder when a path begins as in older versions, "D:\…" or
/// "\\server\…", and leads nowhere here. Returns an empty text for any other path.
QString RefuseOldPath(const QString& path);
