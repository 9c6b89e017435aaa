#pragma once

// The headers for work on open database files are included here too.
#include "data/file/filebackend.h"

#include <QString>
#include <QStringList>

#include <functional>

class Connection;

/// Functions for whole database files: they create, copy, compact and replace them, and never leave
/// an incomplete file. A new file is written and checked under a temporary name before it replaces
/// another one.
namespace DbFile {

enum class Kind { Ours, Missing, Folder, Unreadable, Empty, RealJet, Unknown, Damaged };

/// Returns the kind by the first bytes of the file, whatever its name is. Does not change the file,
/// which may be open in this process.
Kind KindOf(const QString& path);
/// Throws an error with a clear message unless the file is a database of this program.
void RequireOurs(const QString& path);

/// Returns whether both paths lead to the same existing file, also through links.
bool IsSameFile(const QString& path, const QString& otherPath);

/// Creates an empty database. Throws when the file exists already.
void Create(const QString& path);

/// Copies an open database in its present state, with everything that other users have saved.
void Copy(Connection& from, const QString& target);

enum class Start { Copy, Empty };
/// Creates a database from a copy of an open one, or from an empty one. `finish` completes it
/// before it gets its final name.
void Derive(Connection& from, const QString& target, Start start,
            const std::function<void(Database& draft)>& finish);

/// Rewrites the file without unused space. Nobody may have it open, not even the caller. The
/// counters of empty tables start at 1 again, except for the tables in `keptCounters`.
void Compact(const QString& path, const QStringList& keptCounters = {});
/// Does the same, but writes the result into another file.
void Compact(const QString& source, const QString& target, const QStringList& keptCounters = {});

/// Replaces the database `path` by a checked copy of `source`, and keeps the old file with the
/// ending ".bak". Nobody may have `path` open.
void Replace(const QString& path, const QString& source);

/// Returns the path of SQLite's journal for that file, which exists after a crash.
QString JournalOf(const QString& path);

}  // namespace DbFile
