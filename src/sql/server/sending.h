#pragma once

#include <QString>

/// Returns a translated statement as it is sent to SQL Server: texts in single quotes and marked as
/// Unicode where they need it, "--" as two minus signs rather than a comment, and the server's
/// forms of names that it reserves, of comparison signs, of WITH IGNORE NULL and of a DELETE with
/// an alias.
QString ToServerStatement(const QString& translated);

/// Returns the text as a Unicode literal.
QString UnicodeLiteral(const QString& text);

/// Tests that a text from `ToServerStatement` is a SELECT with no other statement in it. The server
/// needs no ";" between statements, so a typed condition could otherwise carry a DELETE.
[[nodiscard]] bool IsSingleSelect(const QString& statement);
/// Tests the same of an INSERT, UPDATE or DELETE, which may hold typed conditions and formulas too.
[[nodiscard]] bool IsSingleWrite(const QString& statement);
