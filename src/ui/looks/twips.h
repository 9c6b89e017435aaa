#pragma once

#include <QSize>

#include <cmath>

/// Sizes are kept in twips: 15 to a logical pixel always, since Qt scales the screen.
inline constexpr int TwipsPerPixel = 15;

constexpr int ToTwips(int pixels) {
    return pixels * TwipsPerPixel;
}
constexpr QSize ToTwips(QSize pixels) {
    return pixels * TwipsPerPixel;
}
/// Half to even.
inline int ToPixels(double twips) {
    return int(std::nearbyint(twips / TwipsPerPixel));
}
