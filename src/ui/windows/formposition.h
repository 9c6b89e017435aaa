#pragma once

#include "ui/windows/appwindow.h"
#include "util/machine/regstore.h"

#include <optional>

/// State, place and size of a window. They are stored in twips as "0 left top width height". The
/// first number is 1 for a maximised window.
struct FormPosition {
    bool maximised = false;
    QRect place;  ///< In pixels. Empty when not stored.

    static std::optional<FormPosition> FromText(const QString& text);
    QString ToText() const;
};

struct FormPositionOptions {
    QString key = {};  ///< Empty for the window's name.
    RegPlace store = {};
    QString defaultValue = {};  ///< Used when nothing is stored. "2" starts maximised.
    /// The size in twips for a window without a stored one. 0 keeps the window's own size.
    int defaultWidth = 0;
    int defaultHeight = 0;
    bool sizeOnly = false;  ///< Does not centre the window.
};

/// Gives the window its default size, if there is one, and places it slightly above the middle of
/// the screen.
void CenterForm(AppWindow& window, const FormPositionOptions& options = {});
/// Call it before the window is shown. Centres the window when nothing is stored. Returns whether a
/// stored state or place was applied.
bool LoadFormPosition(AppWindow& window, const FormPositionOptions& options = {});
/// Does nothing while the window is minimised.
void SaveFormPosition(const AppWindow& window, const FormPositionOptions& options = {});
