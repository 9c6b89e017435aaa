#pragma once

/// The one way in which the program ends, once. It comes back at once with all as it was: windows,
/// tables and the connection close when the handlers that are running have returned.
///
/// `maintenance`: the database is compacted and backed up as its settings say, which may ask the
/// user.
void ExitApp(bool maintenance);

/// Ctrl+C, a signal to terminate and the end of the desktop session end the program properly from
/// now on: without questions and maintenance, open boxes cancelled.
void ExitOnRequestOfSystem();

/// What is left to close when the event loop ended by other means.
void FinishExit();
