#include "db/upkeep/dailybackup.h"

#include "db/cdb.h"
#include "db/upkeep/folders.h"
#include "db/users/rights.h"
#include "util/messages.h"
#include "util/text/dates.h"
#include "util/text/numbers.h"
#include "util/text/quote.h"
#include "util/values/clock.h"

using namespace Qt::StringLiterals;

namespace {

const QString lastBackup = u"LastBackup"_s;

bool IsOn(const QString& setting) {
    return TextToBoolean(CDb::Instance().GetDbSetting(setting));
}

/// Always true for a file where nobody signs in. On a server one backup a day is enough for all
/// workstations, and only administrators can be expected to have the right to make it.
bool IsBackupDue() {
    CDb& db = CDb::Instance();
    const bool isOnServer = db.Con().IsOnServer();
    if (!db.Multiuser() && !isOnServer)
        return true;
    return (isOnServer ? IsAdministrator() : SeesEverything()) &&
           TextToDate(db.ReadOwnSetting(lastBackup)) < Values::Today();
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
    if (!IsOn(u"DoBackup"_s) || !IsBackupDue())
        return {};
    return DueBackup{.options = {.database = CDb::Instance().DbName(),
                                 .target = GetBackupFileName(),
                                 .endApp = true,
                                 .mayRestore = IsAdministrator(),
                                 .maxFiles = MaxFilesSetting()},
                     .asksFirst = IsOn(u"ConfirmBackup"_s)};
}

void MakeDueBackup(const DueBackup& due) {
    if ((!due.asksFirst ||
         Messages::Installed().AskYesNo(u"Создать резервную копию базы данных?"_s)) &&
        DoBackup(due.options))
        NoteBackup(due.options.database);
}
