#pragma once

#include <QIcon>

#include <functional>

class QPainter;
class QRect;

enum class IconShape { Square, FillsItsPlace };

/// Returns an icon that is painted each time it is needed, so that it follows the palette and is
/// sharp on every screen. It looks pale on disabled controls.
QIcon DrawnIcon(const std::function<void(QPainter& painter, const QRect& place)>& draw,
                IconShape shape = IconShape::Square);
