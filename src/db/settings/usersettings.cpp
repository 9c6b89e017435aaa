#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/schema/linkfields.h"
#include "db/settings/linkindexes.h"

using namespace Qt::StringLiterals;

namespace {

QString NameOf(int userId, const QString& table, const QString& key) {
    return QString::number(userId) + u'.' + table + u'.' + key;
}

}  // namespace

QString CDb::GetToolbarFullString(int userId, const QString& table) {
    return GetDbSetting(NameOf(userId, table, u"ToolbarFullString"_s), {.tryPairTable = true});
}

QString CDb::GetStatusBarPanels(int userId, bool narrowScreen) {
    // Status, kind of database, its name and size, user, role, records, date.
    QStringList shown = (m_multiuser ? u"1 1 1 1 1 1 0 1"_s : u"1 1 1 1 0 1 0 1"_s).split(u' ');
    if (narrowScreen)
        for (const int panel : {3, 6, 7})
            shown[panel] = u"0"_s;
    return GetDbSetting(QString::number(userId ? userId : UserID()) + u".StatusBarPanels"_s,
                        {.defaultValue = shown.join(u' ')});
}

QString CDb::GetSubTables(int userId, const QString& table, const SettingsList* settings) {
    const QString shared = table + u".SubTables"_s;
    const QString own = NameOf(userId ? userId : 1, table, u"SubTables"_s);
    const QString personate =
        GetDbSetting(table + u".PersonateSubtables"_s, {.settings = settings});
    QString subTables;
    if (personate == u"0")
        subTables = GetDbSetting(shared, {.settings = settings});
    else if (personate == u"1" || personate.isEmpty())
        // Whoever was given no list of his own keeps the shared one.
        subTables = GetDbSetting(own, {.defaultValue = GetDbSetting(shared, {.settings = settings}),
                                       .tryAdmin = personate.isEmpty()});
    return subTables.trimmed();
}

void CDb::StoreSubTables(int userId, const QString& table, const QString& value,
                         std::optional<bool> personate) {
    const bool isFirstPersonal =
        personate.value_or(false) && GetDbSetting(table + u".PersonateSubtables"_s).isEmpty();
    // Until now the administrator's own list could serve all others, who must not lose it.
    if (isFirstPersonal)
        StoreSubTables(userId, table, GetSubTables(AdminUserID(), table), false);
    const QString name = personate.value_or(false)
                             ? NameOf(userId ? userId : 1, table, u"SubTables"_s)
                             : table + u".SubTables"_s;
    // A blank says that there are none; without a row the list of others would count.
    StoreSetting(name, value.isEmpty() ? u" "_s : value);
    // The sub-tables work without their indexes too, and the structure check tries again.
    Step([&] { IndexBoundFields(*this, value); });
    Step([&] { CreateMiddleTablesInMaster(table, value); });
    // Also a "no" is written down: without it the lists that users have from before would count.
    if (personate)
        StoreSetting(table + u".PersonateSubtables"_s, *personate ? u"1"_s : u"0"_s);
}

bool CDb::UpdateSubTables(int userId, const QString& table, const QString& value,
                          std::optional<bool> personate) {
    return Succeeds([&] { StoreSubTables(userId, table, value, personate); });
}
