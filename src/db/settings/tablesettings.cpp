/*
 * Gives access to the settings of one table. The constructor fetches the shared ones of the table
 * and its pair with one query, and Value and the methods built on it answer from that copy, which
 * doesn't follow later changes. Values of the signed-in user aren't in it: they are read and
 * written through CDb under names such as "5.qdfMain.Key".
 */
#include "db/settings/tablesettings.h"

#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/settings/knownsettings.h"
#include "db/tables/tables.h"
#include "sql/text/likewildcards.h"
#include "util/text/numbers.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;

TableSettings::TableSettings(const QString& table) : m_table(table) {
    // Escaping makes wildcard characters in a table's name count as plain text.
    QString sql = u"SELECT SettingName, SettingValue FROM tblSettings WHERE SettingName LIKE "_s +
                  QuoteValue(EscapeLike(table) + u".%"_s);
    if (const QString pair = PairName(table); !pair.isEmpty())
        sql += u" OR SettingName LIKE "_s + QuoteValue(EscapeLike(pair) + u".%"_s);
    // What is set for all tables, and may be set for one.
    sql += u" OR SettingName IN ('EditInForm', 'CellTipsDelay')"_s;
    TableToDictionary(m_settings, sql);
}

// The table's own row wins, then its pair's, then the caller's default, and last the known default
// of the key. An empty row counts as missing.
QString TableSettings::Value(const QString& key, const QString& defaultValue) const {
    QString value = m_settings.Value(m_table + u'.' + key);
    if (value.isEmpty())
        value = m_settings.Value(PairName(m_table) + u'.' + key);
    if (value.isEmpty())
        value = defaultValue;
    return value.isEmpty() ? DefaultOfSetting(key) : value;
}

FormulaText TableSettings::Formula(const QString& key) const {
    return {Value(key), IsForAdministrators(key)};
}

QString TableSettings::CommonValue(const QString& key) const {
    const QString value = m_settings.Value(key);
    return value.isEmpty() ? DefaultOfSetting(key) : value;
}

// The common value is passed as the default, so a row of the table or its pair overrides it.
bool TableSettings::EditsInForm() const {
    const QString key = u"EditInForm"_s;
    return TextToBoolean(Value(key, CommonValue(key)));
}

int TableSettings::Number(const QString& key) const {
    return int(TextToLong(Value(key)));
}

// Any number other than zero counts as on.
bool TableSettings::IsOn(const QString& key) const {
    return Number(key) != 0;
}

namespace {

QString UserName(const QString& table, const QString& key) {
    return u"%1.%2.%3"_s.arg(CDb::Instance().UserID()).arg(table, key);
}

}  // namespace

// Goes through the fallbacks of GetDbSetting, so the result may be the administrator's layout or a
// default. OwnValue returns just what the user has stored himself.
QString TableSettings::UserValue(const QString& key, const QString& defaultValue) const {
    return CDb::Instance().GetDbSetting(UserName(m_table, key), {.defaultValue = defaultValue});
}

QString TableSettings::OwnValue(const QString& key) const {
    return CDb::Instance().Settings().Value(UserName(m_table, key));
}

// Stores a value even if it equals the default, unlike SaveUserValue. An empty one deletes the
// row.
bool TableSettings::SaveOwnValue(const QString& key, const QString& value) const {
    return Succeeds([&] { CDb::Instance().StoreOwnSetting(UserName(m_table, key), value); });
}

// Nothing is written when the user already sees this value, be it his own or a fallback. Without a
// table the result is false.
bool TableSettings::SaveUserValue(const QString& key, const QString& value,
                                  const QString& defaultValue) const {
    // A closed grid has nothing to remember.
    return !m_table.isEmpty() &&
           (UserValue(key, defaultValue) == value ||
            CDb::Instance().UpdateDbSetting(UserName(m_table, key), value, defaultValue));
}

// Such a setting belongs to the user but to no table: the name is the key after "5.".
bool IsOnForUser(const QString& key) {
    CDb& db = CDb::Instance();
    return TextToLong(db.GetDbSetting(QString::number(db.UserID()) + u'.' + key)) != 0;
}
