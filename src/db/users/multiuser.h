#pragma once

// Two switches in the administrator's settings. Both ask for confirmation and show the outcome, and
// do nothing if the switch is already as wanted. Switching off keeps the tables.

enum class SwitchResult {
    /// It was as wanted already, or the user declined.
    Unchanged,
    Switched,
    /// The reason has been shown.
    Failed,
};

/// Sets whether users sign in, from the next start on. It is stored only if an administrator will
/// be able to sign in.
SwitchResult SetMultiuser(bool on);

/// Sets whether changes of values are recorded in the history from now on.
SwitchResult SetUpdatesHistory(bool on);

/// Adds the field for the user to a history that an older program began, which wrote none down.
void CompleteHistoryTable();
