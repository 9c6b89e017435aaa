#pragma once

#include <QStringList>

class AppWindow;

/// Returns what a user would miss in the window as it stands on its screen: an edge that is
/// outside, controls that overlap or are cut, texts without room, controls without a name for a
/// screen reader. Looks behind all tabs.
QStringList FaultsOf(AppWindow& window);
