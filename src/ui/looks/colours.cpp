#include "ui/looks/colours.h"

#include <QGuiApplication>
#include <QPalette>

#include <cmath>

namespace {

QPalette::ColorRole RoleOf(int systemColor) {
    switch (systemColor) {
        case SystemColor::WindowText:
            return QPalette::Text;
        case SystemColor::Workspace:
        case SystemColor::ButtonShadow:
            return QPalette::Dark;
        case SystemColor::ButtonFace:
            return QPalette::Button;
        case SystemColor::TipBackground:
            return QPalette::ToolTipBase;
        default:
            return QPalette::Base;
    }
}

/// Returns how bright the eye sees the colour, from 0 to 1.
double Luminance(const QColor& color) {
    const auto linear = [](double part) {
        return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) +
           0.0722 * linear(color.blueF());
}

double Contrast(const QColor& one, const QColor& other) {
    const double a = Luminance(one) + 0.05;
    const double b = Luminance(other) + 0.05;
    return a > b ? a / b : b / a;
}

}  // namespace

QColor ToColor(qint64 number) {
    const bool isSystemColor = number & 0x80000000;
    if (isSystemColor)
        return QGuiApplication::palette().color(QPalette::Active, RoleOf(int(number)));
    return {int(number & 0xFF), int(number >> 8 & 0xFF), int(number >> 16 & 0xFF)};
}

int ToColorNumber(const QColor& color) {
    return color.red() | color.green() << 8 | color.blue() << 16;
}

QColor LegibleOn(const QColor& background, const QColor& text) {
    constexpr double enough = 3;
    if (Contrast(background, text) >= enough)
        return text;
    const QColor mirrored =
        QColor::fromHslF(text.hslHueF(), text.hslSaturationF(), 1 - text.lightnessF());
    if (Contrast(background, mirrored) >= enough)
        return mirrored;
    // The same hue, only as much darker or lighter as it takes.
    const bool darker = Contrast(background, Qt::black) > Contrast(background, Qt::white);
    constexpr float step = 0.05F;
    for (float lightness = text.lightnessF(); lightness > step && lightness < 1 - step;) {
        lightness += darker ? -step : step;
        const QColor shade = QColor::fromHslF(text.hslHueF(), text.hslSaturationF(), lightness);
        if (Contrast(background, shade) >= enough)
            return shade;
    }
    return darker ? Qt::black : Qt::white;
}

QColor Blend(const QColor& back, const QColor& front, double part) {
    const auto mix = [&](float from, float to) { return from + float(part) * (to - from); };
    return QColor::fromRgbF(mix(back.redF(), front.redF()), mix(back.greenF(), front.greenF()),
                            mix(back.blueF(), front.blueF()));
}

QColor CurrentRowColor(const QColor& base, const QPalette& palette) {
    const QColor lightBlue(202, 228, 255);
    const bool isDark = base.lightnessF() < 0.5;
    return isDark ? Blend(base, palette.color(QPalette::Highlight), 0.35) : lightBlue;
}
