#pragma once

/// Returns the name of the VFS with which every database is opened. On a local disk it leaves all
/// work to SQLite's own VFS. On a network share it takes locks that a file server grants, and asks
/// the server about the journal and the file's size, because this computer may remember old
/// answers.
const char* ShareVfs();
