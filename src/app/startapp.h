#pragma once

/// From the splash to the main window with its tabs. Runs once, inside the event loop.
void StartApp();
