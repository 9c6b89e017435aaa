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

/// Returns true also when only some of the rows can't be read. Reads the whole file to find out.
bool IsDamaged(const QString& path);

/// Returns whether both paths lead to the same existing file, also through links.
bool IsSameFile(const QString& path, const QString& otherPath);

/// Creates an empty database. Throws when the file exists already.
void Create(const QString& path);

/// Creates a database of what `fill` takes from a file in another format. It can be opened by the
/// same people as that file. Throws when `path` exists already.
void Import(const QString& source, const QString& path,
            const std::function<void(const QString& draft)>& fill);

/// Copies an open database in its present state, with everything that other users have saved.
void Copy(Connection& from, const QString& target);
/// Does the same and notes in the copy what it is a backup of. `byHand` means that the user asked
/// for it.
void BackUp(Connection& from, const QString& target, bool byHand);

enum class Start { Copy, Empty };
/// Creates a database of its own from a copy of an open one, or from an empty one. `finish`
/// completes it before it gets its final name.
void Derive(Connection& from, const QString& target, Start start,
            const std::function<void(Database& draft)>& finish);

/// Rewrites the file without unused space. Nobody may have it open, not even the caller. The
/// counters of empty tables start at 1 again, except for the tables in `keptCounters`.
void Compact(const QString& path, const QStringList& keptCounters = {});
/// Does the same, but writes the result into another file.
void Compact(const QString& source, const QString& target, const QStringList& keptCounters = {});

/// Replaces the database `path` by a checked copy of `source`. Nobody may have `path` open. The old
/// file is kept beside it with the ending ".bak", under a name that is free. Returns that name, or
/// an empty text when there was no file.
QString Replace(const QString& path, const QString& source);

/// Returns the path of SQLite's journal for that file, which exists after a crash.
QString JournalOf(const QString& path);

}  // namespace DbFile
