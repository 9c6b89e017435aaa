#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/host.h"
#include "db/tables/tables.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// "5.VisibleTabs". In a replica set a user's key has up to ten digits.
bool IsUserSetting(const QString& name) {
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

/// Layouts are stored whenever a grid closes, so the refusal is not logged as a failure. A dialog
/// that wants its setting stored finds the reason in the current error.
bool IsRefusedByReplica(CDb& db) {
    if (db.IsReadOnlyReplica())
        CurrentError::Last().Set(DbError::ReadOnly(u"Настройки этой реплики изменить нельзя."_s));
    return db.IsReadOnlyReplica();
}

}  // namespace

const SettingsList& CDb::Settings() {
    static const SettingsList none;
    ForgetOtherDatabase();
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
    const bool fromMemory = Host::Installed().IsStarting() || IsUserSetting(name);
    const auto read = [&](const QString& each) {
        if (fromMemory)
            return Settings().Value(each);
        return settings ? settings->Value(each) : GetOwnSetting(each);
    };
    QString value = read(name);
    if (const QString pair = PairName(name); value.isEmpty() && !pair.isEmpty())
        value = read(pair);
    return value;
}

QString CDb::GetDbSetting(const QString& name, const SettingOptions& options) {
    CurrentError::Last().Clear();
    if (name.isEmpty() || !IsOpen())
        return options.defaultValue;
    QString value = ReadSetting(name, options.settings);
    if (value.isEmpty() && IsUserSetting(name) && (options.tryAdmin || IsLayoutSetting(name)))
        value = ReadSetting(QString::number(AdminUserID()) + u'.' + WithoutUser(name));
    if (value.isEmpty() && options.tryPairTable && name.front().isDigit()) {
        const QString pair = PairName(WithoutUser(name));
        if (!pair.isEmpty())
            value = ReadSetting(name.first(name.indexOf(u'.') + 1) + pair);
    }
    return value.isEmpty() ? options.defaultValue : value;
}

bool CDb::UpdateDbSetting(const QString& name, const QString& value, const QString& defaultValue) {
    CurrentError::Last().Clear();
    if (!IsOpen() || name.isEmpty() || name.startsWith(u'.'))
        return false;
    if (UserRole() == guestRole && !name.startsWith(QString::number(UserID()) + u'.'))
        return false;
    if (!value.isEmpty() && value != defaultValue)
        return WriteSetting(name, value);

    if (!value.isEmpty() && IsUserSetting(name) && IsLayoutSetting(name)) {
        // Without a row of his own he would get the administrator's back.
        const QString adminName = QString::number(AdminUserID()) + u'.' + WithoutUser(name);
        const QString adminValue = adminName == name ? QString() : GetOwnSetting(adminName);
        if (!adminValue.isEmpty() && adminValue != value)
            return WriteSetting(name, value);
    }
    return DeleteSettings({name, PairName(name)});
}

bool CDb::UpdateOwnSetting(const QString& name, const QString& value) {
    return value.isEmpty() ? DeleteSettings({name}) : WriteSetting(name, value);
}

bool CDb::DeleteDbSetting(const QString& name) {
    return DeleteSettings({name});
}

bool CDb::WriteSetting(const QString& name, const QString& value) {
    // Of a user's own settings this program's view is the right one.
    if (IsUserSetting(name) && Settings().Value(name) == value)
        return true;
    if (IsRefusedByReplica(*this))
        return false;
    return Guarded(false, [&] {
        const QString nameLiteral = QuoteValue(name);
        const QString valueLiteral = QuoteValue(value);
        // Nobody can add the row between the two statements.
        Transaction transaction(m_con);
        if (m_con.Execute(u"UPDATE tblSettings SET SettingValue = %1 WHERE SettingName = %2"_s.arg(
                valueLiteral, nameLiteral)) == 0)
            m_con.Execute(
                u"INSERT INTO tblSettings (SettingName, SettingValue) VALUES (%1, %2)"_s.arg(
                    nameLiteral, valueLiteral));
        transaction.Commit();
        if (m_settings)
            m_settings->Set(name, value);
        m_settingsUnsure |= m_con.InTransaction();
        return true;
    });
}

bool CDb::DeleteSettings(const QStringList& names) {
    if (IsRefusedByReplica(*this))
        return false;
    return Guarded(false, [&] {
        QStringList literals;
        for (const QString& name : names)
            literals += QuoteValue(name);
        m_con.Execute(u"DELETE FROM tblSettings WHERE SettingName IN ("_s + literals.join(u", ") +
                      u')');
        if (m_settings)
            for (const QString& name : names)
                m_settings->Remove(name);
        m_settingsUnsure |= m_con.InTransaction();
        return true;
    });
}
