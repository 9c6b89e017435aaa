#pragma once

#include "db/cdb.h"

#include <QString>

#include <optional>
#include <vector>

// Signing in to a database that has users. These functions throw `DbError` when the accounts can't
// be read.

struct Account {
    int id = 0;
    QString name;  ///< Not necessarily unique.
    bool isAdministrator = false;
    bool lacksPassword = false;
};
/// Returns the accounts that may sign in, ordered by name.
std::vector<Account> GetAccounts();
/// Returns the disabled accounts too.
std::vector<Account> GetAllAccounts();
/// Returns the user who last signed in to this database on this machine, or 0.
int GetLastAccount();

/// Returns the user without signing in. A wrong password and a disabled account both give no value,
/// so that they can't be distinguished.
std::optional<CDb::User> CheckPassword(int userId, const QString& password);
/// Returns this database's account of a user who signed in earlier, if it may still sign in.
std::optional<CDb::User> FindSameUser(const CDb::User& user);

/// Records the sign-in in the account, and remembers the account for `GetLastAccount`.
void RecordSignIn(const CDb::User& user);
void RecordSignOut(int userId);
