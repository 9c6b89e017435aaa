#pragma once

#include <QIcon>

/// Pictures that no icon theme has: the marks of sorted columns ("imgSign", "imgSignDESC" and their
/// levels "imgSign1" to "imgSignDESC3"), the hatch of cells without a meaning, a tooth, and the
/// blank "UNDEFINED". Nothing for other keys.
QIcon OwnPicture(const QString& key);
