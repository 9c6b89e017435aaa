#include "ui/looks/outlinedstyle.h"

#include <QPainter>
#include <QStyleOption>

void OutlinedStyle::polish(QPalette& palette) {
    QProxyStyle::polish(palette);
    // Some desktops set no colour for placeholder texts, which would then be black even on a dark
    // background.
    QColor quiet = palette.color(QPalette::Active, QPalette::Text);
    quiet.setAlphaF(0.5F);
    palette.setColor(QPalette::PlaceholderText, quiet);
}

void OutlinedStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option,
                                  QPainter* painter, const QWidget* widget) const {
    QProxyStyle::drawPrimitive(element, option, painter, widget);
    const bool isRound = element == PE_IndicatorRadioButton;
    const bool isSquare =
        element == PE_IndicatorCheckBox || element == PE_IndicatorItemViewItemCheck;
    const bool isLine = element == PE_IndicatorToolBarSeparator;
    const QPalette& palette = option->palette;
    if ((!isRound && !isSquare && !isLine) || palette.color(QPalette::Window).lightness() >= 128)
        return;
    QColor line = palette.color(QPalette::WindowText);
    line.setAlphaF(isLine ? 0.2F : 0.5F);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(line);
    painter->setBrush(Qt::NoBrush);
    const QRectF edge = QRectF(option->rect).adjusted(0.5, 0.5, -0.5, -0.5);
    if (isRound)
        painter->drawEllipse(edge);
    else if (isLine)
        painter->drawLine(QPointF(edge.center().x(), edge.top() + 6),
                          QPointF(edge.center().x(), edge.bottom() - 6));
    else
        painter->drawRect(edge);
    painter->restore();
}
