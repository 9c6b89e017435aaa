#pragma once

#include <QDateTime>
#include <QList>
#include <QString>

#include <optional>

class Connection;
class Database;

/// Tells a database from all others. It is stored in the file, so every copy keeps it. A new
/// database or replica gets another one.
struct DatabaseIdentity {
    /// What the program notes in a backup. A file in which people work has no such note.
    struct Backup {
        /// The database file. Backups of older versions know only its name.
        QString path;
        /// The file name that the backup got. When it has another one, a person has chosen that.
        QString name;
        QDateTime time;
        bool byHand = false;  ///< whether the user asked for it and chose the name

        QString DatabaseName() const;
    };

    qint64 id = 0;
    /// Changes when the database is replaced by a copy of itself. Backups from before that may hold
    /// records that the database has lost.
    qint64 branch = 0;
    std::optional<Backup> backup = {};
    /// A number for every backup that the program made of the file unasked, the oldest first. Such
    /// a backup ends with its own. A copy made by other means lacks the numbers of later backups,
    /// and so may lack their records.
    QList<qint64> backupNumbers = {};

    static DatabaseIdentity New();
    /// Returns no value for a file of an older version.
    static std::optional<DatabaseIdentity> Read(Database& file);
    /// Does the same for a file that may be open in this process. Returns no value either when the
    /// file can't be read.
    static std::optional<DatabaseIdentity> Of(const QString& path);

    void Write(Database& file) const;
    /// Turns the identity of a copy into that of a database in which people go on working.
    void Continue();
    /// Adds the number, and forgets the oldest when there are very many.
    void AddBackupNumber(qint64 number);
    static qint64 NewBackupNumber();
};

/// Must be called when people begin to work with a file. Gives an older database its identity, and
/// lets a backup that somebody has opened or put in place by other means go on as a database. Does
/// nothing when the file can't be written.
void EnsureIdentity(Connection& connection);

/// Notes in a database that a backup was made of it when `DataVersion` was `version`. So none is
/// due any more, unless others have saved something since. The backup's number is 0 when the user
/// asked for it.
void RememberBackup(Connection& connection, qint64 version, qint64 number);
