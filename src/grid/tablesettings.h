#pragma once

#include "db/cdb.h"

#include <QString>

/// What an administrator has set for one table and its fields, read in one query when it opens.
/// What a view lacks is its table's, and the other way round.
class TableSettings {
public:
    explicit TableSettings(const QString& table);

    const QString& Table() const { return m_table; }
    QString Value(const QString& key) const;
    QString Value(const QString& field, const QString& key) const {
        return Value(field + u'.' + key);
    }
    bool IsOn(const QString& field, const QString& key) const;
    /// For members of `CDb` that read settings.
    const SettingsList& All() const { return m_settings; }

    /// How the signed-in user has left the table, else the administrator.
    QString UserValue(const QString& key) const;

private:
    QString m_table;
    SettingsList m_settings;
};
