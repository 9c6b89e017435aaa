#pragma once

#include "db/settings/visibletabs.h"

#include <QMap>
#include <QString>

/// What the settings dialog edits: the settings of the database, of one user and of this machine.
struct ProgramSettings {
    /// The user whose personal settings and tabs these are.
    int userId = 0;
    /// False when no database was open. Only the settings of the machine are stored then.
    bool hasDatabase = false;
    /// Texts by key, with defaults filled in. A switch is "1" or "0".
    QMap<QString, QString> values;
    TabList tabs;

    bool IsOn(const QString& key) const { return values.value(key) == u"1"; }
};

/// A value that can't be stored, with the reason as the user is told it.
struct RefusedSetting {
    QString key;
    QString reason;
};

/// The shortest period of the automatic refresh, in seconds.
inline constexpr int minRefreshSeconds = 60;

/// Returns whether the signed-in user may change the setting, and it applies to the engine in use.
bool MayChangeProgramSetting(const QString& key);

/// Reads the settings anew from the file. The backup folder and the connection string are empty for
/// all but administrators. Throws when the database can't be read.
ProgramSettings LoadProgramSettings(int userId);

/// Stores all of `edited` or nothing. Of the common settings it writes only those that differ from
/// `loaded`, so that another administrator's changes stay. "Multiuser" and "UpdatesHistory" are
/// left to db/users/multiuser.h, since switching them asks questions.
///
/// Returns the values as they were stored: a password, for one, is cut out of the connection
/// string. Throws `RefusedSetting` for a bad value, and `DbError` or `FileError` on failure.
ProgramSettings StoreProgramSettings(const ProgramSettings& loaded, ProgramSettings edited);

/// Returns the stored formula for the names of backups, or the one that the dialog proposes.
QString ProposedBackupFormula();
/// Throws `RefusedSetting` when the formula gives no file name, and `DbError` on failure.
void StoreBackupFormula(const QString& formula);
