#pragma once

#include "ui/looks/fonts.h"
#include "ui/looks/twips.h"

// The widths of columns and the height of rows are stored for a system font of the usual size.

inline int ToScaledPixels(int twips) {
    return ToPixels(twips * TextScale());
}
inline int FromScaledPixels(int pixels) {
    return int(std::lround(ToTwips(pixels) / TextScale()));
}
