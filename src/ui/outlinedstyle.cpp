/*
 * Lets the base style paint first, then draws a half-transparent outline in the text colour over
 * check boxes and radio buttons if the window colour is dark.
 */
#include "ui/outlinedstyle.h"

#include <QPainter>
#include <QStyleOption>

void OutlinedStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option,
                                  QPainter* painter, const QWidget* widget) const {
    QProxyStyle::drawPrimitive(element, option, painter, widget);
    const bool isRound = element == PE_IndicatorRadioButton;
    const bool isSquare =
        element == PE_IndicatorCheckBox || element == PE_IndicatorItemViewItemCheck;
    const QPalette& palette = option->palette;
    // Lightness runs from 0 to 255, so this splits the range in the middle.
    if ((!isRound && !isSquare) || palette.color(QPalette::Window).lightness() >= 128)
        return;
    QColor line = palette.color(QPalette::WindowText);
    line.setAlphaF(0.5F);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(line);
    painter->setBrush(Qt::NoBrush);
    // A box from 0 to 16 gets its line from 0.5 to 15.5. A line one unit wide then stays within
    // the box instead of being cut off at its edge.
    const QRectF edge = QRectF(option->rect).adjusted(0.5, 0.5, -0.5, -0.5);
    if (isRound)
        painter->drawEllipse(edge);
    else
        painter->drawRect(edge);
    painter->restore();
}
