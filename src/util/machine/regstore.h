#pragma once

#include <QString>

/// Texts that belong to this user on this machine, not to a database: one file in the user's
/// configuration folder. Several programs may read and write it at once. Keys are free texts.
struct RegPlace {
    QString section = QStringLiteral("Settings");
    QString application = {};  ///< Empty: this program.
};

/// The default when the value is missing or empty.
QString GetRegSetting(const QString& key, const QString& defaultValue = {},
                      const RegPlace& place = {});
/// False when it could not be written; what was stored stays then.
bool SaveRegSetting(const QString& key, const QString& value, const RegPlace& place = {});
bool DeleteRegSetting(const QString& key, const RegPlace& place = {});
bool RegSettingExists(const QString& key, const RegPlace& place = {});
