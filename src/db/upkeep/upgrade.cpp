/*
 * Brings an older database to the current format by running the steps it lacks, one transaction
 * for each. The stored version decides what is due and is raised together with each step's work,
 * so an interrupted upgrade goes on where it stopped.
 */
#include "db/upkeep/upgrade.h"

#include "db/cdb.h"
#include "db/upkeep/upgradesteps.h"
#include "util/messages.h"
#include "util/values/number.h"

using namespace Qt::StringLiterals;

namespace {

const QString versionSetting = u"DbVersion"_s;

int StoredVersion() {
    return int(Values::Val(CDb::Instance().ReadOwnSetting(versionSetting)));
}

void Take(const UpgradeStep& step) {
    CDb& db = CDb::Instance();
    // When the database already has the result, the work and the message are left out, but the
    // version is still stored.
    const bool isDone = step.isDone && step.isDone();
    if (!isDone)
        Messages::Installed().ShowStatus(
            u"Обновляем структуру базы данных до версии %1..."_s.arg(step.version), 1);
    Transaction transaction(db.Con());
    // While the text stood, another program may have taken the step.
    if (StoredVersion() < step.version) {
        db.RefreshDictionary();
        if (!isDone)
            step.work();
        db.StoreOwnSetting(versionSetting, QString::number(step.version));
    }
    transaction.Commit();
}

}  // namespace

bool UpgradeDbStructure() {
    if (CDb::Instance().HasFixedStructure() || CDb::Instance().IsReadOnly())
        return false;
    QString place = u"UpgradeDbStructure"_s;
    bool upgraded = false;
    try {
        const int version = StoredVersion();
        for (const UpgradeStep& step : UpgradeSteps()) {
            // A database of version 43 takes steps 44 and 45. This relies on the steps being
            // listed in rising order.
            if (step.version <= version)
                continue;
            place = u"UpgradeDbStructure version %1"_s.arg(step.version);
            Take(step);
            upgraded = true;
        }
        return upgraded;
    } catch (const std::exception& error) {
        // The settings in memory may still hold what the failed step wrote.
        CDb::Instance().RefreshDictionary();
        Messages::Installed().ShowErrorMessage(place, error);
        return false;
    }
}
