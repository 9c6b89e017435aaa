#pragma once

#include <QString>

/// The state of the program as a whole. There is one instance.
struct Program {
    enum class Phase { Starting, Running, Ending, Ended };

    Phase phase = Phase::Starting;
    /// Set while main tabs are created or closed, so that switching tabs loads nothing.
    bool changingTabs = false;
    /// The INI file that the program was started with, or an empty text.
    QString profilePath;

    static Program& Instance();
    bool IsStarting() const { return phase == Phase::Starting; }
    bool IsEnding() const { return phase >= Phase::Ending; }
};
