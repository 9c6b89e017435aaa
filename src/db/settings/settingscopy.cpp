/*
 * Copies rows of tblSettings between users or between tables with SQL alone, building the new
 * names inside the statements. The rows bypass the list that CDb keeps in memory, so the
 * dictionary is refreshed after each commit. Both ways of copying are refused to all but
 * administrators.
 */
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
    // The dot after the key keeps user 1 from matching the rows of user 12.
    const QString rows = u" FROM tblSettings WHERE SettingName LIKE "_s +
                         QuoteValue(source + u'.' + EscapeLike(nameStart) + u'%');
    Transaction transaction(db.Con());
    for (const int target : targetUserIds) {
        if (target == sourceUserId)
            continue;
        // Swaps the user's key and keeps the rest. From user 3 to user 12, MID starts at position
        // 2, and "3.qdfMain.Tip" becomes "12.qdfMain.Tip".
        const QString name = u"'%1' & MID(SettingName, %2)"_s.arg(target).arg(source.size() + 1);
        // Removes just those rows of the target that the source has too, so that the insertion
        // makes no duplicates.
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
    // Deletion comes first, so a source without the setting leaves the targets without it. The
    // outer transaction joins both steps: if the copy is refused, the deletions aren't committed
    // either.
    Transaction transaction(db.Con());
    for (const int target : targetUserIds) {
        if (target != sourceUserId)
            db.StoreOwnSetting(QString::number(target) + u'.' + name, {});
    }
    CopyUserSettings(sourceUserId, targetUserIds, name);
    transaction.Commit();
}

void CopyMissingSettings(const QString& fromTable, const QString& toTable) {
    // Formulas are among them, and rights can be.
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    CDb& db = CDb::Instance();
    const QString user = QString::number(db.UserID()) + u'.';
    const auto like = [](const QString& start) { return QuoteValue(EscapeLike(start) + u".%"_s); };
    const auto copy = [&](const QString& from, const QString& to) {
        // From "tblA" to "qdfB", MID starts at position 5 and turns "tblA.Caption" into
        // "qdfB.Caption".
        const QString name =
            u"%1 & MID(SettingName, %2)"_s.arg(QuoteValue(to), QString::number(from.size() + 1));
        // Names that the target already has are skipped, which keeps its own values.
        db.Con().Execute(u"INSERT INTO tblSettings (SettingName, SettingValue) SELECT "_s + name +
                         u", SettingValue FROM tblSettings WHERE SettingName LIKE "_s + like(from) +
                         u" AND "_s + name + u" NOT IN (SELECT SettingName FROM tblSettings)"_s);
    };
    Transaction transaction(db.Con());
    copy(fromTable, toTable);
    copy(user + fromTable, user + toTable);
    transaction.Commit();
    db.RefreshDictionary();
}
