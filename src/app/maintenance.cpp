/*
 * Does the last work on the database before its connection closes. `CloseDatabase` chooses between
 * the full maintenance, which may show messages, and a quiet quick backup. The steps run through
 * `Step`, so a failure in one does not keep the later ones from running, and closing the
 * connection comes last in either case.
 */
#include "app/maintenance.h"

#include "app/tabs.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/tables/tables.h"
#include "db/upkeep/compaction.h"
#include "db/upkeep/dailybackup.h"
#include "util/messages.h"
#include "util/text/dates.h"
#include "util/text/numbers.h"
#include "util/text/patterns.h"
#include "util/values/clock.h"

#include <QFileInfo>
#include <QRandomGenerator>

#include <optional>

using namespace Qt::StringLiterals;

namespace {

bool IsCompactionDue() {
    CDb& db = CDb::Instance();
    // It could not note the day, and would be compacted at every exit.
    if (db.IsReadOnly())
        return false;
    // The order matters: temporary tables are deleted first, and if that returns true, compaction
    // is due without asking `CompactNeeded`.
    if ((!db.HasFixedStructure() && DeleteTempTables()) || db.CompactNeeded())
        return true;
    // Otherwise the weekly rule decides, if it is switched on. Last compacted on the 1st, the
    // database is due on the 8th (7 days) but not on the 7th (6 days).
    const QDateTime last = TextToDate(db.GetDbSetting(u"LastCompact"_s));
    return TextToBoolean(db.GetDbSetting(u"SometimesCompact"_s)) &&
           last.daysTo(Values::Today()) >= 7;
}

/// Once in a while, to those who keep their own patients among the invented ones.
void AdviseOwnDatabase() {
    constexpr int inventedRecords = 300;
    CDb& db = CDb::Instance();
    const bool hasBackups = TextToBoolean(db.GetDbSetting(u"DoBackup"_s));
    const bool isDemo = IsLikeAny(QFileInfo(db.DbName()).fileName(), false,
                                  {u"DemoDatabase.mdb"_s, u"DemoDatabase#.mdb"_s});
    // The cheap tests come first, so records are counted in about one of ten exits with a demo
    // database. A failed count is taken as 0 and gives no advice.
    if (!isDemo || QRandomGenerator::global()->bounded(10) != 0 ||
        db.CountTotal(u"tblMain"_s).value_or(0) < inventedRecords)
        return;
    Messages::Installed().ShowMessage(
        u"Вы ведете демонстрационную базу данных \"DemoDatabase.mdb\". Рекомендуется создавать "
        u"свои пользовательские БД и вести их или переименовать файл БД."_s +
            (hasBackups ? QString()
                        : u" Кроме того, не забывайте время от времени делать резервные копии!"_s),
        Messages::Icon::Warning);
}

// The backup is planned before the compaction but made after it, so the copy is taken from the
// compacted file. Compaction has its own `Step`, because its failure must not cost the user the
// backup.
void Maintain() {
    AdviseOwnDatabase();
    // What was typed last belongs into the copy.
    CloseAllGrids();
    const std::optional<DueBackup> backup = PlanBackup();
    Step([] {
        // The connection is about to be closed anyway, so it is not opened again.
        if (IsCompactionDue())
            CompactDb({.reconnect = false});
    });
    if (backup)
        MakeDueBackup(*backup);
}

}  // namespace

// `IsOpen` and `IsEntered` are separate states: without maintenance, a database that is open but
// not entered is closed without a backup.
void CloseDatabase(bool maintenance) {
    CDb& db = CDb::Instance();
    if (db.IsOpen() && maintenance)
        Step(Maintain);
    else if (db.IsEntered()) {
        Step(CloseAllGrids);
        Step(MakeQuickBackup);
    }
    Step([&] { db.CloseConnection(); });
}
