#pragma once

/// Supports the end-to-end test: if the variable ORLANDA_TEST is set, saves a picture of the main
/// window under that name and ends the program.
void DriveForTest();
