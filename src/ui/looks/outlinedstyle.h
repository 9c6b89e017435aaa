#pragma once

#include <QProxyStyle>

class QStyleOptionFrame;

/// Mends faults of Qt's own style. In a dark palette it paints outlines darker than the window, so
/// that an empty check box is invisible. At scales such as 125 per cent, frames lose a side. And
/// lists and flat buttons don't show that they have the focus.
class OutlinedStyle : public QProxyStyle {
public:
    OutlinedStyle() : QProxyStyle(QStringLiteral("fusion")) {}

    using QProxyStyle::polish;
    int pixelMetric(PixelMetric metric, const QStyleOption* option = nullptr,
                    const QWidget* widget = nullptr) const override;
    void polish(QPalette& palette) override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget = nullptr) const override;
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget = nullptr) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                            QPainter* painter, const QWidget* widget = nullptr) const override;

private:
    void DrawFrame(const QStyleOptionFrame& option, QPainter* painter, const QWidget* widget) const;
};
