#pragma once

#include "db/cdb.h"

#include <QString>

/// What a user sees who has changed nothing.
struct UserDefault {
    QString value = {};
    /// The administrator's choice comes first.
    bool tryAdmin = false;
};

/// What an administrator has set for one table and its fields, read in one query when it opens, and
/// what the signed-in user has. What a view lacks is its table's, and the other way round.
class TableSettings {
public:
    TableSettings() = default;
    explicit TableSettings(const QString& table);

    const QString& Table() const { return m_table; }
    QString Value(const QString& key, const QString& defaultValue = {}) const;
    QString FieldValue(const QString& field, const QString& key) const {
        return Value(field + u'.' + key);
    }
    int Number(const QString& key, int defaultValue = 0) const;
    bool IsOn(const QString& key) const;
    bool IsFieldOn(const QString& field, const QString& key) const {
        return IsOn(field + u'.' + key);
    }
    /// What is set for all tables alike: "EditInForm" and "CellTipsDelay".
    QString CommonValue(const QString& key, const QString& defaultValue = {}) const;
    /// For members of `CDb` that read settings.
    const SettingsList& All() const { return m_settings; }

    /// How the user has left the table, or one of its sub-tables: "GridColWidth",
    /// "tblExams.GridRowHeight".
    QString UserValue(const QString& key, const UserDefault& otherwise = {}) const;
    /// What the user has chosen himself, whatever the administrator has; empty without it.
    QString OwnValue(const QString& key) const;
    bool SaveOwnValue(const QString& key, const QString& value) const;
    /// Writes nothing when `UserValue` gives the value already; a value that it would give without
    /// a row of the user's own deletes his row. False when it was not written.
    bool SaveUserValue(const QString& key, const QString& value,
                       const UserDefault& otherwise = {}) const;

private:
    QString m_table;
    SettingsList m_settings;
};

/// What the signed-in user has set for all tables: "AutoRefresh".
bool IsOnForUser(const QString& key, bool defaultValue = false);
