#pragma once

#include "data/filelocks.h"

#include <QStringList>

/// Shows which programs have a database open. Each holds a lock on a file beside the database
/// (".ldb" in place of ".mdb"), and the system releases the lock when the program ends. The file
/// also holds the names of their computers. It is never deleted, since another program could be
/// about to lock it.
class Presence {
public:
    /// Locks a byte of that file. `FirstHere` returns whether nobody else had the database open at
    /// that moment. Throws in a folder whose locks don't reach other computers.
    explicit Presence(const QString& database);
    Q_DISABLE_COPY_MOVE(Presence)

    bool FirstHere() const { return m_firstHere; }

    /// Returns whether nobody else has the database open now.
    bool IsAlone();
    /// Returns the computers of all other programs that have the database open now, each once.
    QStringList OtherComputers();
    /// Locks out all others during compaction, restore and renumbering. Throws `FileInUse` when
    /// others have the database open.
    void TakeExclusively();
    void Share();

    /// Returns the path of the lock file. If that is missing, nobody has the database open.
    static QString FileOf(const QString& database);

private:
    void LockOwn();
    bool KeepOthersOut();
    bool Succeeded(FileLocks::Result result) const;

    QString m_database;
    FileLocks m_locks;
    bool m_firstHere = false;
};
