#pragma once

#include <QString>

// Creates the table of users and its first administrator. These functions throw `DbError` on
// failure.

/// Creates `tblUsers` with the captions and rules of its fields.
void CreateUsersTable();

/// Adds an administrator if there is none and returns the new name, else an empty text.
QString AddMissingAdministrator();
/// Returns the message that explains how to sign in as the new administrator. Nothing else shows
/// the initial password.
QString NewAdministratorText(const QString& name);
