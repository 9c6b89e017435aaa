#pragma once

#include <QString>
#include <QTemporaryDir>

#include <atomic>
#include <thread>

/// A line between a program and the cluster that fails where it hurts: at a commit.
class FaultyLine {
public:
    enum Fault {
        None,
        CutBefore,  ///< The commit does not reach the server, and the line breaks.
        CutAfter,   ///< The line breaks before the answer comes back.
        Late,       ///< The line breaks, and the commit reaches the server 200 ms later.
        Slow,       ///< The commit takes 200 ms.
        Silent,     ///< The commit is done, but nobody hears of it for two seconds.
    };

    FaultyLine();
    ~FaultyLine();
    Q_DISABLE_COPY_MOVE(FaultyLine)

    /// Takes the place of `PostgresDatabase::Server` in a connection string.
    QString Server() const { return m_folder.path(); }

    /// Happens to the next commit.
    void FailNext(Fault fault) { m_fault = fault; }
    /// Returns whether the next commit would still fail.
    bool IsArmed() const { return m_fault != None; }
    /// Refuses new connections.
    void SetUnplugged(bool isUnplugged) { m_isUnplugged = isUnplugged; }
    /// From now on, nothing passes through the connections that are open.
    void Freeze() { m_freezes = true; }

private:
    void Run();

    QTemporaryDir m_folder{QStringLiteral("/tmp/orlanda-line-XXXXXX")};
    int m_listener = -1;
    std::atomic<Fault> m_fault = None;
    std::atomic<bool> m_isUnplugged = false;
    std::atomic<bool> m_freezes = false;
    std::atomic<bool> m_ends = false;
    std::thread m_thread;
};
