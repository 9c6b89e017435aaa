#pragma once

#include <QIcon>
#include <QStringList>

/// The picture of an image key, in any letter case, or of a file that is named instead; what
/// follows " /" behind a file's name are parameters. Blank for "UNDEFINED", and when there is no
/// such key or file.
QIcon GetIcon(const QString& name);

/// The keys that a toolbar's buttons may name, in the order in which lists offer them.
QStringList ToolbarImageKeys();

/// Light or dark, after the palette. `Application` calls it.
void ChooseIconTheme();
