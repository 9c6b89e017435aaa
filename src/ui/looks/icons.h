#pragma once

#include <QIcon>
#include <QStringList>

/// Returns the icon for a key, in any letter case, or for the file of that name. Parameters after "
/// /" behind a file name are ignored. Returns an empty picture for "UNDEFINED" and for unknown keys
/// and files.
QIcon GetIcon(const QString& name);

/// Returns the keys that a toolbar's buttons can have, in the order in which lists offer them.
QStringList ToolbarImageKeys();

/// Chooses the light or the dark icon theme, depending on the palette. `Application` calls it.
void ChooseIconTheme();
