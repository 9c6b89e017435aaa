#pragma once

#include <QString>

class MyGrid;
class QAction;
class QKeyEvent;

// Every command of a grid goes through the button of its toolbar, whatever starts it.

/// Nothing when the button is disabled, or when a pending row can't be written.
void RunToolbarButton(MyGrid& grid, QAction& button);
/// By its key; nothing without such a button.
void RunToolbarButton(MyGrid& grid, const QString& key);
/// Presses a check button that isn't pressed, and runs it.
void PressToolbarButton(MyGrid& grid, const QString& key);
/// The button's command can run in this program: others are left out of toolbars.
bool CanRunToolbarButton(const QAction& button);

/// F5, F11, Ctrl+F and the hot keys of the user's buttons. True takes the key away from the
/// control that has the focus.
bool RunGridKey(MyGrid& grid, const QKeyEvent& event);
