#pragma once

class Connection;

// What a login may do in the database on a server that was just opened. These functions name the
// missing rights, so that the server's administrator can grant them.

/// Throws when the login may not read the database.
void RequireRightToRead(Connection& connection);

/// Returns whether the login may change records, and tells the user once which rights it lacks.
///
/// A login that may not see the texts of views changes nothing: nobody could say which table a
/// shown field belongs to, and whose rights hold there.
bool CheckRightToWrite(Connection& connection);

/// Returns whether the database has the table that tells what became of a commit whose answer got
/// lost. Every connection tries to create it.
bool CanAskForCommits(Connection& connection);

/// Returns whether the login may create tables and views. If not, it tells the user that an
/// administrator must open the database first.
bool CheckRightToUpgrade(Connection& connection);
