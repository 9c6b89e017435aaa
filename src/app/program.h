#pragma once

#include <QString>

/// What the program is doing as a whole. One for the run.
struct Program {
    enum class Phase { Starting, Running, Ending, Ended };

    Phase phase = Phase::Starting;
    /// Main tabs are being made or closed: a change of the current one loads nothing.
    bool changingTabs = false;
    /// The INI file that it was started with; empty without one.
    QString profilePath;

    static Program& Instance();
    bool IsStarting() const { return phase == Phase::Starting; }
    bool IsEnding() const { return phase >= Phase::Ending; }
};
