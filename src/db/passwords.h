#pragma once

#include <QString>

// `tblUsers.UserPassword` holds a salted slow hash, marked by a prefix. Older databases hold the
// plain password until its user signs in. An empty password stays empty.

/// Returns the hash of a password. A value that is already a hash is returned unchanged.
QString ToStoredPassword(const QString& password);
bool IsStoredPassword(const QString& text);
bool PasswordMatches(const QString& typed, const QString& stored);
