#pragma once

// What an administrator switches on and off in the settings. Both ask and tell the user, and do
// nothing when it is as wanted. The tables stay when it is switched off.

/// Whether users sign in, from the next start on. Stored only when there is an administrator who
/// can.
void SetMultiuser(bool on);

/// Whether every change of a value is written down, from now on.
void SetUpdatesHistory(bool on);
