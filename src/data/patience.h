#pragma once

#include "util/service.h"

#include <QElapsedTimer>

#include <chrono>

/// Lets the user stop a statement that takes long. The default never stops one.
class Patience : public Service<Patience> {
public:
    static Patience& Default();

    /// Called several times a second while a statement runs, with the time since it began. Returns
    /// true to stop it. No connection can be used meanwhile.
    virtual bool IsOver(std::chrono::milliseconds running) = 0;
    /// Called instead while a server commits, which can't be stopped. Returns true when the
    /// connection is to count as broken, which the default does after half a minute.
    virtual bool IsLost(std::chrono::milliseconds running);
    /// Called instead while a server restores a database. That can take hours and would leave the
    /// database unusable if it were stopped, so the default waits for ever.
    virtual bool IsRestoreLost(std::chrono::milliseconds /*running*/) { return false; }
    /// Called when such a statement has ended.
    virtual void StatementEnded() = 0;
};

/// The time that one statement takes. A backend asks it often while the statement runs.
class StatementTime {
public:
    /// Returns whether the statement must stop.
    bool IsOver() { return Ask(&Patience::IsOver); }
    // For what can't be stopped: both return whether to wait no longer for the answer.

    bool IsLost() { return Ask(&Patience::IsLost); }
    bool IsRestoreLost() { return Ask(&Patience::IsRestoreLost); }
    void End() {
        if (m_started.isValid())
            Finish();
    }

    /// Returns whether a statement is waiting for an answer of `Patience`. The database can't take
    /// another one then.
    static bool IsAsking() { return s_isAsking; }

private:
    bool Ask(bool (Patience::*question)(std::chrono::milliseconds));
    void Finish();

    QElapsedTimer m_started;
    std::chrono::milliseconds m_nextQuestion{};
    static inline bool s_isAsking = false;
};
