#pragma once

// What an administrator switches on and off in the settings. Both ask and tell the user, and do
// nothing when it is as wanted. The tables stay when it is switched off.

enum class SwitchResult {
    /// It was as wanted already, or the user declined.
    Unchanged,
    Switched,
    /// The reason has been shown.
    Failed,
};

/// Whether users sign in, from the next start on. Stored only when there is an administrator who
/// can.
SwitchResult SetMultiuser(bool on);

/// Whether every change of a value is written down, from now on.
SwitchResult SetUpdatesHistory(bool on);
