#pragma once

// Whoever handles database files also gets what `Connection` hands out for an open one.
#include "data/file/filebackend.h"

#include <QString>
#include <QStringList>

#include <functional>

class Connection;

/// Whole database files: what they are, and how they are made, copied, compacted and replaced
/// without ever leaving half of one. Whatever takes the place of another file was written and
/// checked under a name of its own before.
namespace DbFile {

enum class Kind { Ours, Missing, Folder, Unreadable, Empty, RealJet, Unknown, Damaged };

/// By the first bytes, whatever the name says. Changes and creates nothing, and may be asked for
/// a file that this process has open.
Kind KindOf(const QString& path);
/// Raises an error with a clear message unless the file is ours.
void RequireOurs(const QString& path);

/// Returns whether both names lead to one existing file, through any links.
bool IsSameFile(const QString& path, const QString& otherPath);

/// An empty database where no file is yet.
void Create(const QString& path);

/// Copies an open database as it stands now, other users' work included.
void Copy(Connection& from, const QString& target);

enum class Start { Copy, Empty };
/// Writes a new database that begins as a copy of an open one, or empty, and is completed by
/// `finish` before it takes its name.
void Derive(Connection& from, const QString& target, Start start,
            const std::function<void(Database& draft)>& finish);

/// Writes the file anew without its gaps. Nobody may have it open, the caller included. Counters
/// of empty tables start at 1 again, all others go on.
/// So do the counters of the tables in `keptCounters`.
void Compact(const QString& path, const QStringList& keptCounters = {});
/// The same into another file.
void Compact(const QString& source, const QString& target, const QStringList& keptCounters = {});

/// Puts a checked copy of `source` in the place of `path`, whose old file becomes ".bak". Nobody
/// may have `path` open.
void Replace(const QString& path, const QString& source);

/// SQLite's journal of that file: a crash leaves one that belongs to it.
QString JournalOf(const QString& path);

}  // namespace DbFile
