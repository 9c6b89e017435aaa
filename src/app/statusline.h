#pragma once

#include "ui/controls/statusbar.h"

#include <QString>

// The status bar of the main window. Its first panel tells what the program does; "Готово" marks it
// idle, and others rely on that.

void AddStatusPanels(StatusBar& bar);
/// What the panels say of the open database and its user, and which of them he sees.
void RefreshStatusBarPanels();

/// Comes back when the text has stood for the seconds; events run meanwhile. A text that ends with
/// "..." is work in progress and shows the hourglass until "Готово". "Останавливаем..." stays until
/// a text that begins with "Остановлено", whatever else is told meanwhile.
void ShowStatus(const QString& text, double seconds = 0);
/// Comes back at once; the text gives way to "Готово" by itself.
void ShowNotice(const QString& text, double seconds, bool blink = false);
/// Without a tip the panel keeps the one it has.
void SetStatusPanel(const QString& key, const QString& text, const QString& tip = {});
void ShowStatusPanel(const QString& key, bool show);
/// The program does nothing and shows nothing that should be read.
bool IsIdle();
