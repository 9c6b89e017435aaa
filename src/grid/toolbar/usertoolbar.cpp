/*
 * Reads, stores, copies and deletes the toolbars that are kept as settings named by user, table
 * and kind. `CopyUserToolbar` runs `StoreUserToolbar` inside its own transaction, once for each
 * target, and then copies the source's texts.
 */
#include "grid/toolbar/usertoolbar.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/settings/rereading.h"
#include "db/settings/settingscopy.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "util/text/numbers.h"

using namespace Qt::StringLiterals;

namespace {

/// Returns the names, after the user's key, under which a toolbar of the table may be stored.
QStringList SettingsOf(const QString& table) {
    QStringList names{table + u".ToolbarFullString"_s};
    if (const QString pair = PairName(table); !pair.isEmpty())
        names += pair + u".ToolbarFullString"_s;
    return names;
}

}  // namespace

UserToolbar GetUserToolbar(int userId, const QString& table) {
    CDb& db = CDb::Instance();
    const QString captions =
        db.GetDbSetting(u"%1.%2.ToolbarCaptionsVisible"_s.arg(userId).arg(table));
    return {ToolbarFromText(db.GetToolbarFullString(userId, table)), int(TextToLong(captions))};
}

void StoreUserToolbar(int userId, const QStringList& tables, const UserToolbar& toolbar) {
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    CDb& db = CDb::Instance();
    Transaction transaction(db.Con());
    RereadSettings();
    for (const QString& table : tables)
        Require(SaveToolbarString(userId, table, ToolbarToText(toolbar.buttons), toolbar.captions));
    transaction.Commit();
}

void CopyUserToolbar(int sourceUserId, const std::vector<int>& targetUserIds, const QString& table,
                     int captions) {
    Transaction transaction(CDb::Instance().Con());
    for (const int target : targetUserIds) {
        // The source may be among the targets. Storing empty buttons for it would wipe the text
        // that is copied below.
        if (target != sourceUserId)
            StoreUserToolbar(target, {table}, {.buttons = {}, .captions = captions});
    }
    // This must follow the loop, which empties the targets' buttons and sets their captions. Both
    // names are copied, since the source's toolbar may be stored under the pair.
    for (const QString& setting : SettingsOf(table))
        ReplaceUserSetting(sourceUserId, targetUserIds, setting);
    transaction.Commit();
}

void DeleteStoredToolbars(const QString& table) {
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    CDb& db = CDb::Instance();
    Transaction transaction(db.Con());
    RereadSettings();
    const QStringList afterUser = SettingsOf(table);
    QStringList stored;
    for (const auto& [name, value] : db.Settings()) {
        // Cuts off the user's key, so "7.Sales.ToolbarFullString" is compared as
        // "Sales.ToolbarFullString" and matches for each user.
        if (afterUser.contains(name.section(u'.', 1)))
            stored += name;
    }
    // The names are collected first, so that the settings don't change while the loop above walks
    // through them.
    for (const QString& name : stored)
        db.StoreOwnSetting(name, {});
    transaction.Commit();
}
