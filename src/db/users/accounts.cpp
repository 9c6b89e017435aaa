/*
 * Creates the table of accounts, adds administrators to it, and tells whether anybody could still
 * administer the database. AddAdministrator and AddMissingAdministrator return the name of the new
 * account, which IntroduceAdministrator takes once the account is stored, to show the initial
 * password and let the user replace it. The tests read the stored switch and the table anew at
 * each call, so within a transaction they judge the rows as just written.
 * RequireActiveAdministrator depends on that: it belongs between the write and its commit.
 */
#include "db/users/accounts.h"

#include "db/cdb.h"
#include "db/host.h"
#include "db/passwords.h"
#include "db/schema/newtable.h"
#include "db/settings/settingscopy.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "db/users/usertables.h"
#include "sql/filters/dateliterals.h"
#include "util/machine/regstore.h"
#include "util/messages.h"
#include "util/text/quote.h"
#include "util/values/clock.h"
#include "util/values/number.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Whoever sets up many machines may choose another one there.
QString InitialPassword() {
    return GetRegSetting(u"InitialPassword"_s, u"1"_s);
}

// The field goes into the statement as it is, so it must be a column name from the code; only the
// value is quoted.
bool HasUserWith(const QString& field, const QString& value) {
    const QString sql = u"SELECT COUNT(ID) FROM tblUsers WHERE %1 = %2"_s;
    return CDb::Instance().Con().QueryValue(sql.arg(field, QuoteValue(value))).toInt() > 0;
}

/// A disabled one counts too.
bool HasAdministrator() {
    // The role alone isn't enough: when GetAccounts finds nobody, a stored administrator is of no
    // use, and AddMissingAdministrator adds another.
    return HasUserWith(u"UserRole"_s, CDb::administratorRole.toString()) && !GetAccounts().empty();
}

/// The switch counts from the next start on, so the stored one decides.
bool PeopleWillSignIn() {
    return Values::Val(CDb::Instance().ReadOwnSetting(u"Multiuser"_s)) != 0;
}

// With "admin" and "admin2" taken the result is "admin3". Disabled accounts keep their names, as
// the rows are counted whatever their state. Call it in the transaction that inserts the name.
QString FreeName() {
    QString name = u"admin"_s;
    for (int number = 2; HasUserWith(u"UserName"_s, name); ++number)
        name = u"admin"_s + QString::number(number);
    return name;
}

}  // namespace

void CreateUsersTable() {
    const std::pair<QString, QString> settings[] = {
        {u"UserName.Required"_s, u"1"_s},
        {u"UserPassword.Confidential"_s, u"1"_s},
        {u"UserRole.Required"_s, u"1"_s},
        {u"UserRole.Lookups"_s, u"Администратор\rПользователь\rГость"_s},
        {u"UserRole.DropDownList"_s, u"1"_s},
        {u"AddTime.DefaultValue"_s, u"Текущая дата и время"_s},
    };

    CDb& db = CDb::Instance();
    // The table and its settings are committed together, so there is no table of users whose
    // password field lacks its setting.
    Transaction transaction(db.Con());
    CreateCaptionedTable(usersTable, u"Пользователи"_s,
                         {{u"UserName"_s, u"Пользователь"_s},
                          {u"UserPassword"_s, u"Пароль"_s},
                          {u"UserFullName"_s, u"Полное имя"_s},
                          {u"UserDesc"_s, u"Описание"_s},
                          {u"UserRole"_s, u"Роль"_s},
                          {u"AddTime"_s, u"Время добавления"_s, u"DATETIME"_s}});
    // The keys have the form table, field, property, as in tblUsers.UserRole.Required.
    for (const auto& [name, value] : settings)
        db.StoreSetting(usersTable + u'.' + name, value);
    transaction.Commit();
}

QStringList SignInFields() {
    QStringList fields;
    // A field that the table lacks is left out, and the list is empty while the stored switch is
    // off.
    for (const QString& field : {u"UserName"_s, u"UserPassword"_s, u"UserRole"_s})
        if (PeopleWillSignIn() && FieldExistsInTable(usersTable, field))
            fields += field;
    return fields;
}

bool HasActiveAdministrator() {
    // HasAdministrator also accepts a disabled one, so the role must be found again among the
    // accounts that GetAccounts returns.
    return HasAdministrator() && std::ranges::any_of(GetAccounts(), &Account::isAdministrator);
}

void RequireActiveAdministrator() {
    // Only an administrator can take the role from somebody.
    if (!IsAdministrator() || !PeopleWillSignIn() || HasActiveAdministrator())
        return;
    // The exception keeps the caller from reaching its commit, which is what undoes the change.
    throw DbError(DbError::Kind::ReadOnly,
                  u"Так в базе не останется администратора, который может войти. Сначала дайте "
                  u"роль \"Администратор\" другой учетной записи."_s);
}

QString AddAdministrator() {
    CDb& db = CDb::Instance();
    Transaction transaction(db.Con());
    const QString name = FreeName();
    // Must be read before the insert, after which the table is never empty.
    const bool isFirst = GetAllAccounts().empty();
    // Written past the gate: nobody has signed in yet who could be allowed to make an account.
    const FieldLiterals account = {
        {u"UserName"_s, QuoteValue(name)},
        {u"UserPassword"_s, QuoteValue(ToStoredPassword(InitialPassword()))},
        {u"UserRole"_s, QuoteValue(CDb::administratorRole.toString())},
        {u"AddTime"_s, ToSqlDateTimeLiteral(Values::Now())}};
    db.Con().Execute(
        BuildInsertSql(KeepTableFields(account, GetTableFieldNames(usersTable)), usersTable));
    // Whatever was arranged before belongs to the key 1, which a replica, or a table that was
    // emptied, gives to nobody.
    if (const int id = int(db.Con().Identity()); isFirst && id != 1)
        CopyUserSettings(1, {id}, {});
    transaction.Commit();
    return name;
}

QString AddMissingAdministrator() {
    // This first test spares the transaction in the usual case; the one inside it decides.
    if (HasAdministrator())
        return {};
    Transaction transaction(CDb::Instance().Con());
    // Two programs that start at once add one.
    if (HasAdministrator())
        return {};
    const QString name = AddAdministrator();
    transaction.Commit();
    return name;
}

void IntroduceAdministrator(const QString& name) {
    const QString text =
        u"В таблицу \"Пользователи\" (tblUsers) добавлена учетная запись администратора.\n\n"
        u"Пользователь: %1\nПароль: %2\n\nЭтот пароль знают все, поэтому придумайте свой. Если "
        u"оставить поля пустыми, пароль не изменится."_s;
    // An empty answer keeps the password that AddAdministrator has stored.
    const QString password = Host::Installed().AskNewPassword(text.arg(name, InitialPassword()));
    if (password.isEmpty())
        return;
    // A failure is shown and not thrown, since the account exists and can be used with the initial
    // password.
    try {
        // The name identifies the account, because FreeName chose one that no other row had.
        CDb::Instance().Con().Execute(
            u"UPDATE tblUsers SET UserPassword = %1 WHERE UserName = %2"_s.arg(
                QuoteValue(ToStoredPassword(password)), QuoteValue(name)));
    } catch (const DbError& error) {
        Messages::Installed().ShowMessage(u"Пароль не сохранён, остался прежний: %1.\n\n%2"_s.arg(
                                              InitialPassword(), error.Text()),
                                          Messages::Icon::Warning);
    }
}

bool IsInitialPassword(const QString& password) {
    // The answer follows the setting of this machine: where InitialPassword is "abc", that and the
    // empty text count, but "1" doesn't.
    return password.isEmpty() || password == InitialPassword();
}
