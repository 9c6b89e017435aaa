/*
 * Turns a user's status bar choice into flags and back, and reads, stores and copies it as one
 * text setting per user. Storing writes under a key such as "5.StatusBarPanels", made from the
 * user's number.
 */
#include "commands/statuspanels.h"

#include "db/cdb.h"
#include "db/settings/settingscopy.h"
#include "db/users/rights.h"
#include "ui/looks/twips.h"

#include <QGuiApplication>
#include <QScreen>

using namespace Qt::StringLiterals;

namespace {

const QString panelsSetting = u"StatusBarPanels"_s;

}  // namespace

StatusPanelFlags StatusPanelFlags::FromText(const QString& text) {
    StatusPanelFlags flags;
    // Only the last character of each part counts: "1 0 1" gives true, false, true, and an empty
    // text gives an empty list.
    for (const QString& flag : text.split(u' ', Qt::SkipEmptyParts))
        flags.shown += flag.endsWith(u'1');
    return flags;
}

QString StatusPanelFlags::ToText() const {
    QStringList flags;
    for (const bool isShown : shown)
        flags += isShown ? u"1"_s : u"0"_s;
    return flags.join(u' ');
}

StatusPanelFlags GetStatusPanels(int userId) {
    const bool narrowScreen = ToTwips(QGuiApplication::primaryScreen()->size()).width() < 19200;
    return StatusPanelFlags::FromText(CDb::Instance().GetStatusBarPanels(userId, narrowScreen));
}

void StoreStatusPanels(int userId, const StatusPanelFlags& flags) {
    // Checked before anything is refreshed or stored, so a refused call changes nothing.
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    CDb& db = CDb::Instance();
    db.RefreshDictionary();
    db.StoreSetting(QString::number(userId) + u'.' + panelsSetting, flags.ToText());
}

void CopyStatusPanels(int sourceUserId, const std::vector<int>& targetUserIds) {
    ReplaceUserSetting(sourceUserId, targetUserIds, panelsSetting);
}
