#pragma once

#include "ui/windows/appwindow.h"
#include "util/machine/regstore.h"

#include <optional>

/// State, place and size of a window, stored as "0 left top width height" in twips; "1" first is
/// maximised.
struct FormPosition {
    bool maximised = false;
    QRect place;  ///< In pixels. Empty: not stored.

    static std::optional<FormPosition> FromText(const QString& text);
    QString ToText() const;
};

struct FormPositionOptions {
    QString key = {};  ///< Empty: the window's name.
    RegPlace store = {};
    QString defaultValue = {};  ///< Read when nothing is stored: "2" starts maximised.
    /// Of the window that was never closed; 0 leaves its own size, in twips.
    int defaultWidth = 0;
    int defaultHeight = 0;
    bool sizeOnly = false;  ///< Such a window is not centred.
};

/// Gives the window its default size, where there is one, and a place a little above the middle of
/// the screen.
void CenterForm(AppWindow& window, const FormPositionOptions& options = {});
/// Before the window is shown. Where nothing is stored it is centred. True when a stored place was
/// applied.
bool LoadFormPosition(AppWindow& window, const FormPositionOptions& options = {});
/// Nothing while the window is minimised.
void SaveFormPosition(const AppWindow& window, const FormPositionOptions& options = {});
