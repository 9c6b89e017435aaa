#pragma once

#include "grid/toolbar/gridtoolbar.h"
#include "util/text/textrows.h"

// A toolbar as the rows of its editor. The fields of a row are those of `ToolbarButtonRecord`.

bool IsSeparatorKey(const QString& key);
/// Returns whether a user added the button; only such a button has a command of its own.
bool IsOwnButtonKey(const QString& key);
/// The built-in buttons can only be hidden.
bool IsDeletableKey(const QString& key);
/// Returns the prefix followed by a number above those of all keys with that prefix.
QString GetNextButtonKey(const TextRows& rows, const QString& prefix);

/// A stored toolbar may omit built-in buttons and their images, which then keep their defaults.
/// Returns it with those defaults filled in and in the order in which a grid shows it: the built-in
/// buttons in their fixed places, then the user's own.
ToolbarText CompleteToolbar(const ToolbarText& stored);
/// Leaves out damaged records, and built-in buttons whose windows the program lacks.
TextRows ToolbarToRows(const ToolbarText& buttons);
/// Returns the toolbar to store. The built-in buttons of `loaded` that had no row are put back in
/// their places.
ToolbarText ToolbarFromRows(const TextRows& rows, const ToolbarText& loaded);
