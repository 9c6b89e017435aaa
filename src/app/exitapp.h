#pragma once

/// Ends the program; further calls do nothing. It returns at once, and the windows, tables and
/// connection close after the running event handlers have returned.
///
/// With `maintenance`, the database is compacted and backed up as its settings say, which may ask
/// the user.
void ExitApp(bool maintenance);

/// Makes Ctrl+C, a termination signal and the end of the desktop session shut the program down
/// cleanly: open message boxes are cancelled, and there are no questions and no maintenance.
void ExitOnRequestOfSystem();
/// Returns whether a signal has asked the program to end, even while no event can be delivered.
bool IsAskedToEnd();

/// Closes whatever is still open when the event loop has ended without `ExitApp`.
void FinishExit();
