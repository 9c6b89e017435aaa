/*
 * Reads the settings of a table and of its pair with one query at construction and answers lookups
 * from that copy; only `UserValue` asks `CDb` at each call.
 */
#include "grid/tablesettings.h"

#include "db/dictionary.h"
#include "db/tables.h"
#include "sql/likewildcards.h"
#include "util/text/numbers.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;

TableSettings::TableSettings(const QString& table) : m_table(table) {
    // The dot keeps out tables whose names merely begin alike: "Sale.%" does not match
    // "SaleItems.Year".
    QString sql = u"SELECT SettingName, SettingValue FROM tblSettings WHERE SettingName LIKE "_s +
                  QuoteValue(EscapeLike(table) + u".%"_s);
    if (const QString pair = PairName(table); !pair.isEmpty())
        sql += u" OR SettingName LIKE "_s + QuoteValue(EscapeLike(pair) + u".%"_s);
    TableToDictionary(m_settings, sql);
}

QString TableSettings::Value(const QString& key) const {
    const QString value = m_settings.Value(m_table + u'.' + key);
    // An empty value counts as unset, so a table can't blank out what its pair sets.
    return value.isEmpty() ? m_settings.Value(PairName(m_table) + u'.' + key) : value;
}

bool TableSettings::IsOn(const QString& field, const QString& key) const {
    return TextToLong(Value(field, key)) != 0;
}

QString TableSettings::UserValue(const QString& key) const {
    CDb& db = CDb::Instance();
    return db.GetDbSetting(u"%1.%2.%3"_s.arg(db.UserID()).arg(m_table, key));
}
