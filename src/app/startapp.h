#pragma once

/// Runs the start-up, from the splash window to the main window with its tabs. Call it once, inside
/// the event loop.
void StartApp();
