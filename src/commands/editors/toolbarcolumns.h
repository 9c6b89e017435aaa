#pragma once

#include "grid/dialogs/listeditor.h"

/// The columns of the toolbar editor's list.
namespace ToolbarColumns {

inline const QString keyField = QStringLiteral("Key");
inline const QString captionField = QStringLiteral("Caption");
inline const QString tipField = QStringLiteral("ToolTipText");
inline const QString imageField = QStringLiteral("Image");
inline const QString commandField = QStringLiteral("Command");
inline const QString parameterField = QStringLiteral("Parameter");
inline const QString hotKeyField = QStringLiteral("HotKey");

/// The last entry in the list of images, which asks for a file.
inline const QString imageFileItem = QStringLiteral("<Файл ICO...>");
inline const QString captionsTip = QStringLiteral(
    "Подписи к кнопкам показываются снизу или справа от картинки кнопки. Если подпись задана, она "
    "должна быть максимально краткой");

/// Returns the columns in the order of the members of `ToolbarButtonRecord`.
QList<ListColumn> All();

}  // namespace ToolbarColumns
