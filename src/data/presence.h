#pragma once

#include "data/filelocks.h"

#include <QList>
#include <QString>

#include <optional>

class DbError;

/// Shows which programs have a database open. Each holds a lock on a file beside the database
/// (".ldb" in place of ".mdb"), and the system releases the lock when the program ends. The file
/// also holds the names of their computers and users. It is never deleted, since another program
/// could be about to lock it.
class Presence {
public:
    /// Locks a byte of that file. `FirstHere` returns whether nobody else had the database open at
    /// that moment. Throws in a folder whose locks don't reach other computers.
    explicit Presence(const QString& database);
    Q_DISABLE_COPY_MOVE(Presence)

    bool FirstHere() const { return m_firstHere; }

    /// Returns whether nobody else has the database open now.
    bool IsAlone();
    struct Program {
        QString computer;
        QString user;  ///< empty where people don't sign in

        bool operator==(const Program&) const = default;
    };
    /// Returns all other programs that have the database open now, without repetitions.
    QList<Program> Others();
    /// Tells the others who has signed in here.
    void SetUser(const QString& name);
    /// Locks out all others during compaction, restore and renumbering. Throws `FileInUse` when
    /// others have the database open.
    void TakeExclusively();
    void Share();
    /// Must be called before the database is used again after a pause in which a file server may
    /// have lost this computer. Locks the byte anew, since the server has released it then. Throws
    /// when another program has had the database for itself meanwhile: what this one knows of it
    /// may be wrong, or its file deleted.
    void Renew();

    /// Returns the path of the lock file. If that is missing, nobody has the database open.
    static QString FileOf(const QString& database);

private:
    void Enter();
    FileLocks::Result LockOwn();
    void WriteNames() const;
    std::optional<quint64> ReadMark() const;
    void RequireKnown(std::optional<quint64> mark) const;
    DbError Unwritable() const;
    bool KeepOthersOut();
    bool Succeeded(FileLocks::Result result) const;

    QString m_database;
    FileLocks m_locks;
    QString m_user;
    bool m_firstHere = false;
    bool m_isExclusive = false;
    /// The number in the file by which others learn that somebody has had the database for himself.
    std::optional<quint64> m_mark;
};
