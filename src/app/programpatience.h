#pragma once

#include "data/patience.h"

#include <QObject>
#include <QStringList>

#include <optional>

/// Tells the user that a statement takes long, and lets him stop it: with Esc, or by closing a
/// window.
class ProgramPatience : public Patience {
public:
    bool IsOver(std::chrono::milliseconds running) override;
    bool IsLost(std::chrono::milliseconds running) override;
    bool IsRestoreLost(std::chrono::milliseconds running) override;
    void StatementEnded() override;

private:
    void Tell(const QString& text);
    /// Tells why the user has to wait, and keeps the windows painted.
    void TellToWait(std::chrono::milliseconds running, const QString& why);

    /// What the status line and the splash window said before they told of the statement.
    std::optional<QStringList> m_before;
    /// Until the running handler has returned. What else takes long in it belongs to the same work.
    bool m_wasStopped = false;
    /// What was left for later is dropped with this object.
    QObject m_laterContext;
};
