#pragma once

#include <QProxyStyle>

/// Qt's own style draws outlines darker than the window: in a dark palette an empty check box can't
/// be seen. This one draws them lighter there.
class OutlinedStyle : public QProxyStyle {
public:
    OutlinedStyle() : QProxyStyle(QStringLiteral("fusion")) {}

    using QProxyStyle::polish;
    void polish(QPalette& palette) override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget = nullptr) const override;
};
