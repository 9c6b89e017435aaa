#pragma once

#include <QRect>
#include <QScreen>

/// Returns the part of a screen in which a window fits together with its title bar. `move` places
/// the frame of a window and `resize` sets the size inside it, and both stay within this rectangle.
inline QRect RoomOnScreen(const QScreen& screen) {
    // The real frame is not known before the window is visible.
    constexpr QSize frame(16, 48);
    const QRect available = screen.availableGeometry();
    return {available.topLeft(), available.size() - frame};
}
