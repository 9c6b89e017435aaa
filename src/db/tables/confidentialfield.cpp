/*
 * Looks for a confidential mark first under the column's own name and then under the stored field
 * behind it. A password column counts without any mark.
 */
#include "db/tables/confidentialfield.h"

#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "util/text/numbers.h"

using namespace Qt::StringLiterals;

namespace {

bool IsMarked(const QString& table, const QString& field, const SettingsList* settings) {
    const QString setting = table + u'.' + field + u".Confidential"_s;
    return TextToLong(CDb::Instance().GetDbSetting(setting, {.settings = settings})) != 0;
}

}  // namespace

bool IsConfidentialField(const QString& table, const QString& field, const SettingsList* settings) {
    const StoredField stored = GetStoredField(table, field);
    const bool isOwn = stored.table == table || stored.table == PairName(table);
    if (IsPasswordField(table, field) || IsMarked(table, field, settings))
        return true;
    const bool isSame = stored.table == table && stored.field == field;
    // The given settings cover only the table and its pair, so a `qdfA` column stored in `tblB`
    // passes null here.
    return !isSame && IsMarked(stored.table, stored.field, isOwn ? settings : nullptr);
}
