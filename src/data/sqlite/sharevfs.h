#pragma once

#include <functional>

struct sqlite3;

/// Returns the name of the VFS with which every database is opened. On a local disk it leaves all
/// work to SQLite's own VFS. On a network share it takes locks that a file server grants, and asks
/// the server about the journal and the file's size, because this computer may remember old
/// answers.
const char* ShareVfs();

/// Returns whether another program waits until this one has read, because it wants to save. Always
/// returns false on a local disk. May be called in the middle of a statement.
bool IsOtherWaiting(sqlite3* database);

/// Sets what is called when the connection has locked the file after a pause in which a file server
/// may have lost this computer and released its locks. Nothing has been read then. The lock is
/// given up when `check` returns false. Does nothing on a local disk.
void SetCheckAfterPause(sqlite3* database, std::function<bool()> check);
