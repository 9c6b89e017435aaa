/*
 * Keeps stored reports as rows of tblSettings, one report to a row. The list is read with a single
 * query, and deletion goes through CDb's setting methods inside one transaction, for
 * administrators.
 */
#include "db/settings/reportsettings.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/rows/formstate.h"
#include "db/users/rights.h"

using namespace Qt::StringLiterals;

std::vector<StoredReport> GetStoredReports() {
    SettingsList rows;
    // "Report" has six letters, so the number starts at position 7. Sorting by its value puts
    // "Report10" after "Report2", which sorting by text would not.
    Require(TableToDictionary(
        rows,
        u"SELECT SettingName, SettingValue FROM tblSettings WHERE SettingName LIKE "
        u"'Report[1-9]%' ORDER BY VAL(MID(SettingName, 7))"_s));
    std::vector<StoredReport> reports;
    for (const auto& [name, definition] : rows) {
        // A definition without a title element is shown as its whole text.
        const QString title = GetXmlTagValue(definition, u"txtReportTitle"_s);
        reports.push_back({name, title.isEmpty() ? definition : title});
    }
    return reports;
}

bool MayChangeReports() {
    return IsAdministrator();
}

void DeleteReportSettings(const QStringList& settings) {
    if (!MayChangeReports())
        throw DbError::DeletionDenied();
    CDb& db = CDb::Instance();
    Transaction transaction(db.Con());
    // An empty value makes StoreOwnSetting delete the row.
    for (const QString& setting : settings)
        db.StoreOwnSetting(setting, {});
    transaction.Commit();
}
