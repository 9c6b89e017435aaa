/*
 * Reads and writes the rows of tblSettings for CDb. Shared settings are normally queried on
 * demand, while those of a user, whose names begin with his key, come from a list in memory that
 * Settings() loads. GetDbSetting works through several fallbacks down to a default. StoreSetting
 * is its counterpart and drops rows that would merely repeat the default. Writes end in
 * StoreOwnSetting or DeleteSettings, which check the rights, change the table and then bring the
 * list in line.
 */
#include "data/duecopy.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/host.h"
#include "db/settings/knownsettings.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// "5.VisibleTabs". In a replica set a user's key has up to ten digits.
bool IsUserSetting(const QString& name) {
    // Digits must come first and a dot must follow them: neither ".Caption" nor "5" counts as a
    // user's setting.
    const auto rest = std::ranges::find_if_not(name, [](QChar each) { return each.isDigit(); });
    return rest != name.begin() && rest != name.end() && *rest == u'.';
}

QString WithoutUser(const QString& name) {
    return name.sliced(name.indexOf(u'.') + 1);
}

/// Users who never changed a grid's layout see the administrator's.
bool IsLayoutSetting(const QString& name) {
    static const QStringList patterns = {u"*.GridColWidth"_s, u"*.GridColVisible"_s,
                                         u"*.GridColOrder"_s, u"*.GridColMerge"_s,
                                         u"*.TreeVisible"_s,  u"*.FilterBarVisible"_s};
    return IsLikeAny(name, true, patterns);
}

/// Returns whether the settings only say how a user likes to see his tables, such as the widths of
/// columns. They are stored when he merely looks at something.
bool AreLooks(const QStringList& names) {
    // Empty names pass, because StoreSetting also hands over the name of a pair that may not
    // exist.
    return std::ranges::all_of(names, [](const QString& name) {
        return name.isEmpty() || (IsUserSetting(name) && !IsForAdministrators(name));
    });
}

// One reserved name among several is enough to refuse the whole call to anybody but an
// administrator.
void RequireRightToWrite(CDb& db, const QStringList& names) {
    if (db.IsReadOnly())
        throw DbError::ReadOnly(u"Настройки этой базы данных изменить нельзя."_s);
    if (!IsAdministrator() && std::ranges::any_of(names, IsForAdministrators))
        throw DbError::ChangeDenied();
}

}  // namespace

// The reference points into the list in memory, so don't keep it across calls that may reset or
// reload that list. When reading fails the result is an empty list, and the next call tries again.
const SettingsList& CDb::Settings() {
    static const SettingsList none;
    ForgetOtherDatabase();
    // A list that was read or changed during a transaction may hold values that were rolled back
    // later. It is dropped at the first call after the transaction has ended.
    if (m_settingsUnsure && !m_con.InTransaction())
        m_settings.reset();
    if (!m_settings && IsOpen()) {
        m_settingsUnsure = m_con.InTransaction();
        SettingsList settings;
        if (TableToDictionary(settings, u"SELECT SettingName, SettingValue FROM tblSettings"_s,
                              m_con))
            m_settings = std::move(settings);
    }
    return m_settings ? *m_settings : none;
}

QString CDb::GetOwnSetting(const QString& name) {
    QString value;
    Step([&] { value = ReadOwnSetting(name); });
    return value;
}

QString CDb::ReadOwnSetting(const QString& name) {
    return m_con
        .QueryValue(u"SELECT SettingValue FROM tblSettings WHERE SettingName = "_s +
                    QuoteValue(name))
        .toString();
}

/// Of a table's setting that is missing its view's counts, and the other way round.
QString CDb::ReadSetting(const QString& name, const SettingsList* settings) {
    // While the program starts, shared settings come from memory too, which saves a query for each
    // of them.
    const bool fromMemory = Host::Installed().IsStarting() || IsUserSetting(name);
    const auto read = [&](const QString& each) {
        if (fromMemory)
            return Settings().Value(each);
        return settings ? settings->Value(each) : GetOwnSetting(each);
    };
    // An empty value counts as missing here, so a row with empty text also leads to the pair.
    QString value = read(name);
    if (const QString pair = PairName(name); value.isEmpty() && !pair.isEmpty())
        value = read(pair);
    return value;
}

// Looks for a value in this order: the name itself, its pair, the administrator's row, the user's
// row for the paired table, the default. With administrator 1, "5.qdfMain.GridColWidth" falls back
// to "1.qdfMain.GridColWidth".
QString CDb::GetDbSetting(const QString& name, const SettingOptions& options) {
    CurrentError::Last().Clear();
    const auto defaultValue = [&] {
        return options.defaultValue.isEmpty() ? DefaultOfSetting(name) : options.defaultValue;
    };
    if (name.isEmpty() || !IsOpen())
        return defaultValue();
    QString value = ReadSetting(name, options.settings);
    if (value.isEmpty() && IsUserSetting(name) && (options.tryAdmin || IsLayoutSetting(name)))
        value = ReadSetting(QString::number(AdminUserID()) + u'.' + WithoutUser(name));
    // PairName gets the name without the user's key, which is then put back in front: "5." and the
    // pair.
    if (value.isEmpty() && options.tryPairTable && name.front().isDigit()) {
        const QString pair = PairName(WithoutUser(name));
        if (!pair.isEmpty())
            value = ReadSetting(name.first(name.indexOf(u'.') + 1) + pair);
    }
    return value.isEmpty() ? defaultValue() : value;
}

FormulaText CDb::GetFormulaSetting(const QString& name) {
    return {GetDbSetting(name), IsForAdministrators(name)};
}

/// A name without its table or user begins with a dot.
bool CDb::MayStore(const QString& name) const {
    // A guest may store only names that begin with his own key, such as "7." for user 7.
    return !name.isEmpty() && !name.startsWith(u'.') &&
           (UserRole() != guestRole || name.startsWith(QString::number(UserID()) + u'.'));
}

void CDb::StoreSetting(const QString& name, const QString& value, const QString& defaultValue) {
    if (!MayStore(name))
        throw DbError::ChangeDenied();
    // An empty `defaultValue` stands for the known default of the setting. Only a value that
    // differs from the default needs a row.
    if (!value.isEmpty() &&
        value != (defaultValue.isEmpty() ? DefaultOfSetting(name) : defaultValue))
        return StoreOwnSetting(name, value);

    if (!value.isEmpty() && IsUserSetting(name) && IsLayoutSetting(name)) {
        // Without a row of his own he would get the administrator's back.
        const QString adminName = QString::number(AdminUserID()) + u'.' + WithoutUser(name);
        // The administrator has nobody to fall back on, so his own row can go. The same holds for
        // a user whose value equals the administrator's.
        const QString adminValue = adminName == name ? QString() : ReadOwnSetting(adminName);
        if (!adminValue.isEmpty() && adminValue != value)
            return StoreOwnSetting(name, value);
    }
    // The pair's row has to go as well, or ReadSetting would find its old value instead of the
    // default.
    DeleteSettings({name, PairName(name)});
}

// Returns false without trying to write when no database is open or the name may not be stored.
bool CDb::UpdateDbSetting(const QString& name, const QString& value, const QString& defaultValue) {
    CurrentError::Last().Clear();
    return IsOpen() && MayStore(name) && Succeeds([&] { StoreSetting(name, value, defaultValue); });
}

bool CDb::DeleteDbSetting(const QString& name) {
    return Succeeds([&] { DeleteSettings({name}); });
}

// Stores exactly this name, with no regard to defaults or pairs. An empty value deletes the row.
// An unchanged user's setting returns before the rights are checked, so it causes no error in a
// read-only database.
void CDb::StoreOwnSetting(const QString& name, const QString& value) {
    if (value.isEmpty())
        return DeleteSettings({name});
    // Of a user's own settings this program's view is the right one.
    if (IsUserSetting(name) && Settings().Value(name) == value)
        return;
    RequireRightToWrite(*this, {name});
    const QString nameLiteral = QuoteValue(name);
    const QString valueLiteral = QuoteValue(value);
    const ProgramNotes notes(m_con, AreLooks({name}));
    // Nobody can add the row between the two statements.
    Transaction transaction(m_con);
    // No updated row means that the setting is new and has to be inserted.
    if (m_con.Execute(u"UPDATE tblSettings SET SettingValue = %1 WHERE SettingName = %2"_s.arg(
            valueLiteral, nameLiteral)) == 0)
        m_con.Execute(u"INSERT INTO tblSettings (SettingName, SettingValue) VALUES (%1, %2)"_s.arg(
            nameLiteral, valueLiteral));
    transaction.Commit();
    // A list that isn't loaded yet needs no change, since it will be read with the new row.
    if (m_settings)
        m_settings->Set(name, value);
    // This is still true after the commit above when a caller has a transaction open, which may
    // yet be rolled back.
    m_settingsUnsure |= m_con.InTransaction();
}

// Deletes all the names with one statement. The list must hold at least one name, because SQL has
// no empty IN ().
void CDb::DeleteSettings(const QStringList& names) {
    RequireRightToWrite(*this, names);
    QStringList literals;
    for (const QString& name : names)
        literals += QuoteValue(name);
    const ProgramNotes notes(m_con, AreLooks(names));
    m_con.Execute(u"DELETE FROM tblSettings WHERE SettingName IN ("_s + literals.join(u", ") +
                  u')');
    if (m_settings)
        for (const QString& name : names)
            m_settings->Remove(name);
    m_settingsUnsure |= m_con.InTransaction();
}
