#pragma once

#include <QFile>
#include <QString>

/// Shows which programs have a database open. Each holds a lock on a file beside the database
/// (".ldb" in place of ".mdb"), and the system releases the lock when the program ends. The file
/// itself means nothing and is never deleted, since another program could be about to lock it.
class Presence {
public:
    /// Takes a shared lock. `FirstHere` returns whether nobody else had the database open at that
    /// moment.
    explicit Presence(const QString& database);
    Q_DISABLE_COPY_MOVE(Presence)

    bool FirstHere() const { return m_firstHere; }

    /// Returns whether nobody else has the database open now.
    bool IsAlone();
    /// Locks out all others during compaction, restore and renumbering. Throws `FileInUse` when
    /// others have the database open.
    void TakeExclusively();
    void Share();

    /// Returns the path of the lock file. If that is missing, nobody has the database open.
    static QString FileOf(const QString& database);

private:
    bool Lock(short kind);

    QString m_database;
    QFile m_file;
    bool m_firstHere = false;
};
