#pragma once

#include <QIcon>

/// Returns a picture that icon themes don't have: the marks of sorted columns ("imgSign",
/// "imgSignDESC" and, with a level, "imgSign1" to "imgSignDESC3"), the hatching of cells that don't
/// apply, a tooth, and the empty picture "UNDEFINED". Returns a null icon for any other key.
QIcon OwnPicture(const QString& key);
