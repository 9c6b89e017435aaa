#pragma once

#include <QString>

class MyGrid;
class QAction;
class QKeyEvent;

// Every command of a grid goes through the button of its toolbar, whatever starts it.

/// Runs the button's command. Does nothing when the button is disabled or a pending row can't be
/// saved.
void RunToolbarButton(MyGrid& grid, QAction& button);
/// Runs the button with this key, if there is one. A check button is toggled first.
void RunToolbarButton(MyGrid& grid, const QString& key);
/// Presses a check button that isn't pressed, and runs it.
void PressToolbarButton(MyGrid& grid, const QString& key);
/// Returns whether the button's command exists and is available to the user. Other buttons are
/// hidden.
bool CanRunToolbarButton(const QAction& button);
/// Returns whether the key is that of a built-in button whose window is not installed.
bool LacksGridWindow(const QString& key);

/// Handles F5, F11, Ctrl+F and the hot keys of buttons. Returns true when the key must not reach
/// the focused control.
bool RunGridKey(MyGrid& grid, const QKeyEvent& event);
