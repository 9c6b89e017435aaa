/*
 * Holds what the replica commands share: the type of the open database, the check whether
 * replication is allowed, progress in the status bar and the refresh after data has been replaced.
 * RereadDatabase first makes sure that the signed-in user would still be let in, then reloads
 * settings and permissions, and lastly brings the screen up to date.
 */
#include "db/replicas/replicas.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/openingscreen.h"
#include "db/settings/rereading.h"
#include "db/upkeep/administratoronly.h"
#include "db/upkeep/versions.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "util/messages.h"
#include "util/values/number.h"

using namespace Qt::StringLiterals;

namespace {

bool IsOn(const QString& setting) {
    return Values::Val(CDb::Instance().ReadOwnSetting(setting)) != 0;
}

/// Returns whether opening the database would let the same user in with the same role.
bool IsStillSignedIn(CDb& db) {
    // Compares the stored setting with the mode the database was opened in, as an exchange may
    // have switched it.
    if (IsOn(u"Multiuser"_s) != db.Multiuser())
        return false;
    if (!db.Multiuser())
        return true;
    const std::optional<CDb::User> user = FindSameUser(db.SignedIn());
    // A user who has been removed, or who now has another role, must not go on with the old
    // rights.
    return user && user->role == db.UserRole();
}

}  // namespace

ReplicaType GetRelicaType() {
    // A state that can't be read counts as None, so callers need not handle an error.
    return Quietly(ReplicaType::None, [] { return Replica::StateOf(CDb::Instance().Con()).type; });
}

QString ReplicaTypeText() {
    // In the order of the types.
    static const QString names[] = {u"Обычная"_s, u"Основная реплика"_s, u"Реплика"_s,
                                    u"Частичная реплика"_s};
    CDb& db = CDb::Instance();
    // The type serves as an index, so a new type needs its name at the same position.
    const QString& name = names[int(db.ReplicaType())];
    return db.IsReadOnly() ? name + u" (только чтение)"_s : name;
}

bool MayReplicate() {
    CDb& db = CDb::Instance();
    if (!db.DatabaseIsOpen() || !MayReplaceData(replicationTitle))
        return false;
    if (db.Con().IsOnServer())
        Messages::Installed().ShowMessage(u"Репликация возможна только для базы данных в файле."_s,
                                          Messages::Icon::Information, replicationTitle);
    return !db.Con().IsOnServer();
}

Replica::Progress ShowProgress(const QString& text) {
    Messages::Installed().ShowStatus(text + u"..."_s, 0.5);
    // No status is held from here on: windows must not run inside a transaction.
    return [text](int percent) {
        Messages::Installed().ShowStatus(u"%1 (%2%)..."_s.arg(text, QString::number(percent)));
    };
}

void RereadDatabase() {
    CDb& db = CDb::Instance();
    Host& host = Host::Installed();
    OpeningScreen& screen = OpeningScreen::Installed();
    db.ForgetCachedValues();
    try {
        // Connecting anew takes the place of all the steps below, hence the return.
        if (!IsStillSignedIn(db))
            return db.ConnectToDb({.path = db.DbName(), .user = db.SignedIn()});
        RereadSettings();
        db.SetUpdatesHistoryOn(IsOn(u"UpdatesHistory"_s));
        LoadPermissions();
    } catch (const DbError& error) {
        // The function goes on after an error, because callers have closed the current grid and
        // rely on it being opened at the end.
        Messages::Installed().ShowErrorMessage(u"RereadDatabase"_s, error);
    }
    UpdateDatabaseSize();
    screen.RefreshStatusBarPanels();
    screen.ReviewMenuItems();
    host.RefreshTabs();
    host.OpenCurrentGrid();
    Messages::Installed().ShowStatus(u"Готово"_s);
}
