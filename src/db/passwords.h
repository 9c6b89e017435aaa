#pragma once

#include <QString>

// `tblUsers.UserPassword` holds a salted slow hash with a mark in front. Older databases hold the
// password itself until its user signs in. An empty password stays empty.

/// What has the stored form already stays as it is.
QString ToStoredPassword(const QString& password);
bool IsStoredPassword(const QString& text);
bool PasswordMatches(const QString& typed, const QString& stored);
