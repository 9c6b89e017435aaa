#pragma once

#include <QIcon>

#include <functional>

class QPainter;
class QRect;

enum class IconShape { Square, FillsItsPlace };

/// An icon that is drawn whenever it is needed, so that it follows the palette and fits every
/// screen. It looks faint on disabled controls.
QIcon DrawnIcon(const std::function<void(QPainter& painter, const QRect& place)>& draw,
                IconShape shape = IconShape::Square);
