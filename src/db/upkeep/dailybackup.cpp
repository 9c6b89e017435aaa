#include "db/upkeep/dailybackup.h"

#include "data/presence.h"
#include "db/cdb.h"
#include "db/upkeep/backupfiles.h"
#include "db/upkeep/folders.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "db/users/userrules.h"
#include "util/messages.h"
#include "util/text/dates.h"
#include "util/text/numbers.h"
#include "util/text/quote.h"
#include "util/values/clock.h"

#include <QThread>

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;

namespace {

const QString lastBackup = u"LastBackup"_s;

bool IsOn(const QString& setting) {
    return TextToBoolean(CDb::Instance().GetDbSetting(setting));
}

/// Runs `read` when others don't lock the file. Returns false, after telling the user, when they do
/// so for long.
bool ReadWhenFree(const std::function<void()>& read) {
    Messages& messages = Messages::Installed();
    // Only the first try waits for the lock itself, for five seconds.
    for (int tries = 0; tries < 12; ++tries) {
        try {
            const ReadLock lock(CDb::Instance().Con());
            read();
            return true;
        } catch (const DbError& error) {
            if (error.kind() != DbError::Kind::Locked)
                throw;
        }
        messages.ShowStatus(u"База данных занята другим пользователем, ждём..."_s);
        QThread::msleep(250);
    }
    messages.ShowMessage(
        u"Резервная копия не создана: база данных занята другим пользователем или программой."_s,
        Messages::Icon::Warning);
    return false;
}

/// On a server, only administrators can be expected to have the right to make a backup. Where
/// nobody signs in, everybody counts as one, and the server would refuse most of them.
bool MayMakeBackup() {
    CDb& db = CDb::Instance();
    return db.Con().IsOnServer() ? db.Multiuser() && IsAdministrator() : SeesEverything();
}

/// Returns whether somebody who may make the copy stays in the database.
bool WillOthersRenewCopy() {
    const std::vector<Account> accounts = GetAccounts();
    return std::ranges::any_of(CDb::Instance().Con().Users().Others(), [&](const auto& program) {
        const auto account = std::ranges::find(accounts, program.user, &Account::name);
        return account != accounts.end() &&
               (account->isAdministrator || SeesEverything(LoadPermissionRules(account->id)));
    });
}

/// Always false for a file where nobody signs in. A date in the future comes from a computer whose
/// clock is wrong, and counts as none.
bool IsMadeToday() {
    CDb& db = CDb::Instance();
    return (db.Multiuser() || db.Con().IsOnServer()) &&
           TextToDate(db.ReadOwnSetting(lastBackup)) == Values::Today();
}

/// Notes in the database, open or not, that today's backup is made.
void NoteBackup(const QString& database) {
    CDb& db = CDb::Instance();
    const QString today = Values::Today().toString(u"yyyy-MM-dd"_s);
    if (db.IsOpen())
        return db.StoreOwnSetting(lastBackup, today);
    // A compaction has closed it.
    Connection connection;
    connection.Open(database);
    Transaction transaction(connection);
    const QString name = QuoteValue(lastBackup);
    connection.Execute(u"DELETE FROM tblSettings WHERE SettingName = "_s + name);
    connection.Execute(u"INSERT INTO tblSettings (SettingName, SettingValue) VALUES (%1, %2)"_s.arg(
        name, QuoteValue(today)));
    transaction.Commit();
}

}  // namespace

std::optional<DueBackup> PlanBackup() {
    if (!MayMakeBackup())
        return {};
    std::optional<DueBackup> due;
    bool isMade = false;
    const auto read = [&] {
        if (!IsOn(u"DoBackup"_s))
            return;
        due = {.options = {.database = CDb::Instance().DbName(),
                           .target = GetBackupFileName(),
                           .endApp = true,
                           .mayRestore = IsAdministrator(),
                           .remark = TellBackupFolderLost(),
                           .maxFiles = MaxFilesSetting()},
               .asksFirst = IsOn(u"ConfirmBackup"_s)};
        isMade = IsMadeToday();
    };
    if (!ReadWhenFree(read) || !due)
        return {};
    if (!isMade)
        return due;
    // On a server, one a day is enough. A file's copy lacks what was entered since.
    Connection& connection = CDb::Instance().Con();
    if (connection.IsOnServer())
        return {};
    // Otherwise two who leave at the same moment would rely on each other.
    connection.Users().SetUser({});
    const bool renews =
        !WillOthersRenewCopy() || HasBackupOfToday(due->options.database, due->options.target);
    return renews ? due : std::nullopt;
}

void MakeDueBackup(const DueBackup& due) {
    if ((!due.asksFirst ||
         Messages::Installed().AskYesNo(u"Создать резервную копию базы данных?"_s)) &&
        DoBackup(due.options))
        NoteBackup(due.options.database);
}
