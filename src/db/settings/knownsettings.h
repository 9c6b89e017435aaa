#pragma once

#include <QString>

#include <span>

/// A setting with a default, which holds while nothing is stored. Settings that the catalogue lacks
/// are empty then.
struct KnownSetting {
    /// Which rows hold it. The settings dialog edits all but the last kind.
    enum class Scope {
        /// A row of the database that holds for all users.
        Common,
        /// The same, but stored by `SetMultiuser` or `SetUpdatesHistory`.
        Mode,
        Personal,
        Machine,
        /// Rows that other windows store, such as those of one table and one user.
        Other,
    };
    enum class Kind { Switch, Number, Text, Folder, Connection };

    /// The last part of the setting's name: "AllowSort" of "5.tblMain.AllowSort".
    QString key;
    Scope scope;
    Kind kind = Kind::Switch;
    QString defaultValue = QStringLiteral("0");
};

std::span<const KnownSetting> KnownSettings();

/// Returns the default of the setting with this stored name, or an empty text.
QString DefaultOfSetting(const QString& name);

/// Returns whether only administrators may store the setting with this name. It holds rights, or
/// formulas and SQL that are run without the rules of whoever works with the table.
bool IsForAdministrators(const QString& name);

/// Returns a setting of this machine, or its default.
QString GetMachineSetting(const QString& name);
