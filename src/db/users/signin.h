#pragma once

#include "db/cdb.h"

#include <QString>

#include <optional>
#include <vector>

// Who may work with the open database, when it has users. All of this raises DbError when the
// accounts can't be read.

struct Account {
    int id = 0;
    QString name;  ///< may repeat
    bool isAdministrator = false;
};
/// Those that may sign in, by name.
std::vector<Account> GetAccounts();
/// Returns the disabled accounts too.
std::vector<Account> GetAllAccounts();
/// Whom to propose: who signed in to this database last on this machine. 0 when that is not known.
int GetLastAccount();

/// Nothing when the password is wrong or the account disabled: whoever types it is told the same.
/// Signs nobody in.
std::optional<CDb::User> CheckPassword(int userId, const QString& password);
/// The user as he stands in this database, if he may still sign in. For one who signed in before.
std::optional<CDb::User> FindSameUser(const CDb::User& user);

/// Stamps the account and proposes it the next time.
void RecordSignIn(const CDb::User& user);
