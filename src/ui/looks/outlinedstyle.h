#pragma once

#include <QProxyStyle>

/// In a dark palette, Qt's own style paints outlines darker than the window, so that an empty check
/// box is invisible. This style paints them lighter.
class OutlinedStyle : public QProxyStyle {
public:
    OutlinedStyle() : QProxyStyle(QStringLiteral("fusion")) {}

    using QProxyStyle::polish;
    void polish(QPalette& palette) override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget = nullptr) const override;
};
