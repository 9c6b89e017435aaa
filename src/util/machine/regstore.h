#pragma once

#include <QString>

/// The place of a text that belongs to this user on this machine and not to a database. All are
/// kept in one file in the user's configuration folder, which several programs may read and write
/// at once.
struct RegPlace {
    QString section = QStringLiteral("Settings");
    QString application = {};  ///< Empty stands for this program.
};

/// Returns the default when the value is missing or empty.
QString GetRegSetting(const QString& key, const QString& defaultValue = {},
                      const RegPlace& place = {});
/// Returns false when the value could not be written; the stored one then stays.
bool SaveRegSetting(const QString& key, const QString& value, const RegPlace& place = {});
bool DeleteRegSetting(const QString& key, const RegPlace& place = {});
bool RegSettingExists(const QString& key, const RegPlace& place = {});
