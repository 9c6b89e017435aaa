#include "db/upkeep/dailybackup.h"

#include "db/cdb.h"
#include "db/users/rights.h"
#include "util/text/dates.h"
#include "util/text/quote.h"
#include "util/values/clock.h"

using namespace Qt::StringLiterals;

namespace {

const QString lastBackup = u"LastBackup"_s;

}  // namespace

bool IsBackupDue() {
    CDb& db = CDb::Instance();
    return !db.Multiuser() ||
           (SeesEverything() && TextToDate(db.ReadOwnSetting(lastBackup)) < Values::Today());
}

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
