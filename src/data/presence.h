#pragma once

#include <QFile>
#include <QString>

/// Who has a database open is told by locks on a file beside it (".ldb" in place of ".mdb"), which
/// die with their process. That the file exists means nothing; it is never deleted, since another
/// program could be about to lock it.
class Presence {
public:
    /// Takes a shared lock; `FirstHere` tells whether nobody else had the database at that moment.
    explicit Presence(const QString& database);
    Q_DISABLE_COPY_MOVE(Presence)

    bool FirstHere() const { return m_firstHere; }

    /// Whether nobody else has the database open right now.
    bool IsAlone();
    /// For compaction, restore and renumbering. Raises `FileInUse` when others have the database
    /// open.
    void TakeExclusively();
    void Share();

    /// The file with the locks. Where it is missing, nobody has the database open.
    static QString FileOf(const QString& database);

private:
    bool Lock(short kind);

    QString m_database;
    QFile m_file;
    bool m_firstHere = false;
};
