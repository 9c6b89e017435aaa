#pragma once

#include <QDateTime>
#include <QString>

#include <optional>

class Connection;
class Database;

/// Tells a database from all others. It is stored in the file, so every copy keeps it. A new
/// database or replica gets another one.
struct DatabaseIdentity {
    /// What the program notes in a backup. A file in which people work has no such note.
    struct Backup {
        QString database;  ///< the file name of the database
        /// The file name that the backup got. When it has another one, a person has chosen that.
        QString name;
        QDateTime time;
        bool byHand = false;  ///< whether the user asked for it and chose the name
    };

    qint64 id = 0;
    /// Changes when the database is replaced by a copy of itself. Backups from before that may hold
    /// records that the database has lost.
    qint64 branch = 0;
    std::optional<Backup> backup = {};

    static DatabaseIdentity New();
    /// Returns no value for a file of an older version.
    static std::optional<DatabaseIdentity> Read(Database& file);
    /// Does the same for a file that may be open in this process. Returns no value either when the
    /// file can't be read.
    static std::optional<DatabaseIdentity> Of(const QString& path);

    void Write(Database& file) const;
    /// Turns the identity of a copy into that of a database in which people go on working.
    void Continue();
};

/// Must be called when people begin to work with a file. Gives an older database its identity, and
/// lets a backup that somebody has opened or put in place by other means go on as a database. Does
/// nothing when the file can't be written.
void EnsureIdentity(Connection& connection);
