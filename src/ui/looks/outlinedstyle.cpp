#include "ui/looks/outlinedstyle.h"

#include <QPainter>
#include <QStyleOption>

#include <cmath>

void OutlinedStyle::polish(QPalette& palette) {
    QProxyStyle::polish(palette);
    // Some desktops set no colour for placeholder texts, which would then be black even on a dark
    // background.
    QColor quiet = palette.color(QPalette::Active, QPalette::Text);
    quiet.setAlphaF(0.5F);
    palette.setColor(QPalette::PlaceholderText, quiet);
}

int OutlinedStyle::pixelMetric(PixelMetric metric, const QStyleOption* option,
                               const QWidget* widget) const {
    // The outer pixel stays empty, since a rounded edge can cut it off.
    return metric == PM_DefaultFrameWidth ? 2 : QProxyStyle::pixelMetric(metric, option, widget);
}

void OutlinedStyle::DrawFrame(const QStyleOptionFrame& option, QPainter* painter,
                              const QWidget* widget) const {
    // At a scale like 1.25, what lies inside may reach one pixel further to the right and down.
    const qreal scale = painter->device()->devicePixelRatioF();
    const int end = scale == std::floor(scale) ? -1 : 0;
    QStyleOptionFrame inner = option;
    inner.rect.adjust(1, 1, end, end);
    QProxyStyle::drawPrimitive(PE_Frame, &inner, painter, widget);
    if (!(option.state & State_HasFocus))
        return;
    painter->save();
    painter->setPen(option.palette.color(QPalette::Highlight));
    painter->setBrush(Qt::NoBrush);
    painter->drawRect(inner.rect.adjusted(0, 0, -1, -1));
    painter->restore();
}

void OutlinedStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option,
                                  QPainter* painter, const QWidget* widget) const {
    if (element == PE_Frame) {
        if (const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option))
            return DrawFrame(*frame, painter, widget);
    }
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

void OutlinedStyle::drawControl(ControlElement element, const QStyleOption* option,
                                QPainter* painter, const QWidget* widget) const {
    const auto* button = element == CE_PushButtonBevel
                             ? qstyleoption_cast<const QStyleOptionButton*>(option)
                             : nullptr;
    if (!button || !(button->state & State_HasFocus))
        return QProxyStyle::drawControl(element, option, painter, widget);
    QStyleOptionButton edged = *button;
    edged.features &= ~QStyleOptionButton::Flat;
    QProxyStyle::drawControl(element, &edged, painter, widget);
}

void OutlinedStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                                       QPainter* painter, const QWidget* widget) const {
    const auto* button = control == CC_ToolButton
                             ? qstyleoption_cast<const QStyleOptionToolButton*>(option)
                             : nullptr;
    if (!button || !(button->state & State_HasFocus))
        return QProxyStyle::drawComplexControl(control, option, painter, widget);
    QStyleOptionToolButton edged = *button;
    edged.state &= ~State_AutoRaise;
    QProxyStyle::drawComplexControl(control, &edged, painter, widget);
}
