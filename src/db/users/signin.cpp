/*
 * Reads the accounts in `tblUsers`, checks passwords against them and notes when somebody signs in
 * or out. Whatever looks up one person by id goes through `FindAccount`, which treats a disabled
 * account like a missing one. `CheckPassword` and `FindSameUser` only hand out a `CDb::User`, and
 * `RecordSignIn` then takes one. The times go into the account's row, while the names that signed
 * in last are kept in a setting on this machine.
 */
#include "db/users/signin.h"

#include "data/duecopy.h"
#include "data/replica/member/marks.h"
#include "db/currenterror.h"
#include "db/passwords.h"
#include "db/tables/fields.h"
#include "db/users/accounts.h"
#include "sql/filters/dateliterals.h"
#include "util/machine/regstore.h"
#include "util/text/quote.h"
#include "util/values/clock.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Carries the stored password only as far as this file: `Account` and `CDb::User` are filled
// without it.
struct StoredAccount {
    CDb::User user;
    QString password;
    bool disabled = false;
    // Stays false when the table has no password column at all, so true means a password that is
    // empty but could be set.
    bool lacksPassword = false;
};

// `tail` ends the SELECT, as a WHERE or an ORDER BY clause. Disabled accounts come too, so callers
// must look at `disabled`.
std::vector<StoredAccount> ReadAccounts(const QString& tail) {
    Recordset rows;
    rows.Open(u"SELECT * FROM tblUsers "_s + tail, CDb::Instance().Con(), Recordset::Static,
              Recordset::ReadOnlyLock);
    // Older databases lack some of the columns.
    const auto value = [&](const QString& field) {
        // A missing column gives an invalid value, which reads as 0 or false, so without `Dead`
        // nobody is disabled. This works only with SELECT *, since naming a missing column would
        // make the query fail.
        const int index = rows.FieldIndex(field);
        return index < 0 ? QVariant() : rows.Fields(index).Value();
    };
    const bool canHavePassword = rows.FieldIndex(u"UserPassword"_s) >= 0;
    std::vector<StoredAccount> accounts;
    for (; !rows.Eof(); rows.MoveNext())
        accounts.push_back({.user = {.id = value(u"ID"_s).toInt(),
                                     .name = Values::ToText(value(u"UserName"_s)),
                                     .role = Values::ToText(value(u"UserRole"_s))},
                            .password = Values::ToText(value(u"UserPassword"_s)),
                            .disabled = value(u"Dead"_s).toBool(),
                            .lacksPassword = canHavePassword &&
                                             Values::ToText(value(u"UserPassword"_s)).isEmpty()});
    return accounts;
}

Account AccountOf(const StoredAccount& stored) {
    const CDb::User& user = stored.user;
    return {user.id, user.name, user.role == CDb::administratorRole, stored.lacksPassword};
}

std::optional<StoredAccount> FindAccount(int userId) {
    const auto found = ReadAccounts(u"WHERE ID = "_s + QString::number(userId));
    return found.empty() || found[0].disabled ? std::nullopt : std::optional(found[0]);
}

/// Stores what the program notes about an account by itself. It does not travel to other replicas,
/// where it would undo a changed password or role.
void NoteInAccount(int userId, const QString& field, const QString& literal) {
    CDb& db = CDb::Instance();
    // Signing in and out must also work where nothing can be noted.
    if (db.IsReadOnly() || !FieldExistsInTable(u"tblUsers"_s, field))
        return;
    Step([&] {
        // Both guards need names: a temporary would be destroyed before the UPDATE runs.
        const UnmarkedWrites unmarked(db.Con());
        const ProgramNotes notes(db.Con());
        // `literal` must be finished SQL, such as a quoted text or a date between # signs. Passing
        // all three texts in one `arg` call keeps a "%1" inside a value from being taken for a
        // placeholder.
        db.Con().Execute(u"UPDATE tblUsers SET %1 = %2 WHERE ID = %3"_s.arg(
            field, literal, QString::number(userId)));
    });
}

QString NowLiteral() {
    return ToSqlDateTimeLiteral(Values::Now(), u'#', true);
}

/// The names that signed in last, one line for each database: "/home/anna/База.mdb|Анна".
QStringList LastUsers() {
    return GetRegSetting(u"LastUsers"_s).split(u'\n', Qt::SkipEmptyParts);
}

// The separator belongs to the start, or else "/db/a.mdb" would also match the line
// "/db/a.mdb2|Anna".
QString StartOfLine(const QString& path) {
    return path + u'|';
}

}  // namespace

std::vector<Account> GetAccounts() {
    std::vector<Account> accounts;
    for (const StoredAccount& each : ReadAccounts(u"ORDER BY UserName"_s))
        if (!each.disabled)
            accounts.push_back(AccountOf(each));
    return accounts;
}

std::vector<Account> GetAllAccounts() {
    std::vector<Account> accounts;
    for (const StoredAccount& each : ReadAccounts(u"ORDER BY UserName"_s))
        accounts.push_back(AccountOf(each));
    return accounts;
}

// Only a name is remembered, so it is looked up among the accounts that may sign in. A renamed or
// disabled account gives 0, and of several with the same name the first is taken.
int GetLastAccount() {
    const QString start = StartOfLine(CDb::Instance().DbName());
    for (const QString& line : LastUsers())
        if (line.startsWith(start))
            for (const Account& account : GetAccounts())
                if (account.name == line.sliced(start.size()))
                    return account.id;
    return 0;
}

std::optional<CDb::User> CheckPassword(int userId, const QString& password) {
    const std::optional<StoredAccount> account = FindAccount(userId);
    if (!account || !PasswordMatches(password, account->password))
        return {};
    // Replaces the stored password when `ToStoredPassword` gives another text for it, and only
    // after the typed one has matched. When both texts are equal, nothing is written.
    const QString stored = ToStoredPassword(account->password);
    if (stored != account->password)
        NoteInAccount(userId, u"UserPassword"_s, QuoteValue(stored));
    CDb::User user = account->user;
    // Judged by the typed text, which is at hand only here.
    user.hasInitialPassword = IsInitialPassword(password);
    return user;
}

// The same id may belong to somebody else in another database, so the name must match as well. The
// role is read anew, but the mark of an initial password is carried over, because no password is
// typed here.
std::optional<CDb::User> FindSameUser(const CDb::User& user) {
    std::optional<StoredAccount> account = FindAccount(user.id);
    if (!account || account->user.name != user.name)
        return {};
    account->user.hasInitialPassword = user.hasInitialPassword;
    return account->user;
}

void RecordSignIn(const CDb::User& user) {
    NoteInAccount(user.id, u"LastLoginTime"_s, NowLiteral());

    const QString start = StartOfLine(CDb::Instance().DbName());
    QStringList lines = LastUsers();
    // Drops this database's old line before the new one goes first, so each database has one line.
    // After Olga signs in to a.mdb, "b.mdb|Ivan" and "a.mdb|Anna" become "a.mdb|Olga" and
    // "b.mdb|Ivan".
    lines.removeIf([&](const QString& line) { return line.startsWith(start); });
    lines.prepend(start + user.name);
    SaveRegSetting(u"LastUsers"_s, lines.join(u'\n'));
}

void RecordSignOut(int userId) {
    NoteInAccount(userId, u"LastLogoutTime"_s, NowLiteral());
}
