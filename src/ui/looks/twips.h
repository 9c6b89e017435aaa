#pragma once

#include <QSize>

#include <cmath>

/// Sizes are stored in twips. A logical pixel always has 15, since Qt does the scaling for the
/// screen.
inline constexpr int TwipsPerPixel = 15;

constexpr int ToTwips(int pixels) {
    return pixels * TwipsPerPixel;
}
constexpr QSize ToTwips(QSize pixels) {
    return pixels * TwipsPerPixel;
}
/// Rounds half to even.
inline int ToPixels(double twips) {
    return int(std::nearbyint(twips / TwipsPerPixel));
}
