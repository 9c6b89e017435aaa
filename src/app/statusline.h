#pragma once

#include "ui/controls/statusbar.h"

#include <QString>

// The status bar of the main window. Its first panel shows what the program is doing; other code
// relies on "Готово" to mean that it is idle.

void AddStatusPanels(StatusBar& bar);
/// Fills the panels that describe the database and the user, and shows those that the user has
/// chosen.
void RefreshStatusBarPanels();

/// Shows the text and returns after `seconds`, processing events meanwhile. A text ending in "..."
/// means work in progress and shows the hourglass until "Готово". "Останавливаем..." is replaced
/// only by a text that begins with "Остановлено".
void ShowStatus(const QString& text, double seconds = 0);
/// Paints the text without letting any other event run. Returns the previous one.
QString ReplaceStatus(const QString& text);
/// Shows the text and returns at once. After `seconds` it is replaced by "Готово".
void ShowNotice(const QString& text, double seconds, bool blink = false);
/// An empty `tip` keeps the panel's present one.
void SetStatusPanel(const QString& key, const QString& text, const QString& tip = {});
void ShowStatusPanel(const QString& key, bool show);
/// Returns whether the program is doing nothing and the status bar shows no message.
bool IsIdle();
