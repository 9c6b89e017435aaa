#include "db/settings/settingscopy.h"

#include "db/cdb.h"
#include "db/users/rights.h"
#include "sql/text/likewildcards.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;

void CopyUserSettings(int sourceUserId, const std::vector<int>& targetUserIds,
                      const QString& nameStart) {
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    CDb& db = CDb::Instance();
    const QString source = QString::number(sourceUserId);
    const QString rows = u" FROM tblSettings WHERE SettingName LIKE "_s +
                         QuoteValue(source + u'.' + EscapeLike(nameStart) + u'%');
    Transaction transaction(db.Con());
    for (const int target : targetUserIds) {
        if (target == sourceUserId)
            continue;
        const QString name = u"'%1' & MID(SettingName, %2)"_s.arg(target).arg(source.size() + 1);
        db.Con().Execute(u"DELETE FROM tblSettings WHERE SettingName IN (SELECT "_s + name + rows +
                         u')');
        db.Con().Execute(u"INSERT INTO tblSettings (SettingName, SettingValue) SELECT "_s + name +
                         u", SettingValue"_s + rows);
    }
    transaction.Commit();
    db.RefreshDictionary();
}

void ReplaceUserSetting(int sourceUserId, const std::vector<int>& targetUserIds,
                        const QString& name) {
    CDb& db = CDb::Instance();
    Transaction transaction(db.Con());
    for (const int target : targetUserIds) {
        if (target != sourceUserId)
            db.StoreOwnSetting(QString::number(target) + u'.' + name, {});
    }
    CopyUserSettings(sourceUserId, targetUserIds, name);
    transaction.Commit();
}
