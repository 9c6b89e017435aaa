#pragma once

#include <QString>

// The table of users, and the administrator without whom nobody could add others. Failures raise
// DbError.

/// `tblUsers` with the captions and rules of its fields.
void CreateUsersTable();

/// The name under which an administrator was added because there was none; else empty.
QString AddMissingAdministrator();
/// What tells the user how to sign in as him: the only place that shows the first password.
QString NewAdministratorText(const QString& name);
