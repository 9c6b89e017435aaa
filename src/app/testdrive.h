#pragma once

/// The program's own test starts it as a user does, gets a picture of the main window, and ends it:
/// the variable ORLANDA_TEST names the picture. Nothing happens without it.
void DriveForTest();
