#pragma once

#include "ui/menus/popupmenu.h"

/// Adds an item for each file of `GetRecentConfigFiles(key)`. Its id is "QuickLoad." and the path.
void AddQuickLoadItems(PopupMenu& menu, const QString& key,
                       const std::function<void(const QString& path)>& load);
