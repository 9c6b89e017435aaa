#pragma once

/// Returns the name of the VFS through which SQLite opens all databases. On a local disk it is
/// SQLite's own. A database on a network share gets locks that a file server grants, and its
/// journal and size are asked of the server, since the client would answer from memory.
const char* ShareVfs();
