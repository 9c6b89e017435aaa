#include "db/tables/confidentialfield.h"

#include "db/tables/fields.h"
#include "util/text/numbers.h"

using namespace Qt::StringLiterals;

namespace {

bool IsMarked(const QString& table, const QString& field) {
    const QString setting = table + u'.' + field + u".Confidential"_s;
    return TextToLong(CDb::Instance().GetDbSetting(setting)) != 0;
}

}  // namespace

bool IsConfidentialField(const QString& table, const QString& field) {
    const StoredField stored = GetStoredField(table, field);
    return IsPasswordField(table, field) || IsMarked(table, field) ||
           IsMarked(stored.table, stored.field);
}
