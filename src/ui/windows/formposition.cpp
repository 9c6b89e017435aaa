#include "ui/windows/formposition.h"

#include "ui/looks/twips.h"
#include "ui/windows/screenroom.h"

#include <QGuiApplication>
#include <QScreen>
#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString KeyOf(const AppWindow& window, const FormPositionOptions& options) {
    return options.key.isEmpty() ? window.Name() : options.key;
}

// Dynamic properties with the stored place of a window and the one that it actually got. They may
// differ, since the screen may have become smaller. If the user has not moved the window, the
// stored place is stored again. A window that was always maximised does not know the size of its
// frame.
constexpr char loadedPlace[] = "loadedPlace";
constexpr char givenPlace[] = "givenPlace";

QRect PlaceOf(const AppWindow& window) {
    if (!window.isMaximized())
        return {window.pos(), window.size()};
    const QRect normal = window.normalGeometry();
    if (normal == window.property(givenPlace).toRect())
        return normal;
    // `normalGeometry` is without the frame, while `move` expects the place of the frame.
    return normal.translated(window.pos() - window.geometry().topLeft());
}

/// Sets the minimum first, since the layout's own may be larger than the screen.
void Resize(AppWindow& window, QSize size) {
    window.setMinimumSize(window.MinimumFor(size.width()));
    window.resize(size);
}

/// Slightly above the middle, where the eye expects it.
void MoveToMiddle(AppWindow& window, const QScreen& on) {
    const QRect screen = on.availableGeometry();
    const int top = (screen.height() - window.height()) / 2 - ToPixels(300);
    window.move(screen.left() + (screen.width() - window.width()) / 2,
                screen.top() + std::max(top, 0));
}

/// Sets the stored place and size, as far as the screen has room for them. A window whose screen no
/// longer exists is centred on another one.
void Restore(AppWindow& window, const QRect& place) {
    const QScreen* at = QGuiApplication::screenAt({place.center().x(), place.top()});
    if (!at)
        at = QGuiApplication::screenAt(place.topLeft());
    const QScreen& shownOn = at ? *at : *window.screen();
    Resize(window, place.size().boundedTo(RoomOnScreen(shownOn).size()));
    if (!at)
        return MoveToMiddle(window, shownOn);
    const QRect screen = at->availableGeometry();
    const int inside = ToPixels(1000);
    window.move(std::clamp(place.x(), screen.left(), screen.right() - inside),
                std::clamp(place.y(), screen.top(), screen.bottom() - inside));
}

}  // namespace

std::optional<FormPosition> FormPosition::FromText(const QString& text) {
    const QStringList items = text.split(u' ', Qt::SkipEmptyParts);
    if (items.isEmpty())
        return {};
    FormPosition position{.maximised = items[0] == u"1" || items[0] == u"2"};
    if (items.size() >= 5) {
        position.place = {ToPixels(items[1].toInt()), ToPixels(items[2].toInt()),
                          ToPixels(items[3].toInt()), ToPixels(items[4].toInt())};
    }
    if (!position.maximised && position.place.isEmpty())
        return {};
    return position;
}

QString FormPosition::ToText() const {
    return u"%1 %2 %3 %4 %5"_s.arg(maximised ? 1 : 0)
        .arg(ToTwips(place.left()))
        .arg(ToTwips(place.top()))
        .arg(ToTwips(place.width()))
        .arg(ToTwips(place.height()));
}

void CenterForm(AppWindow& window, const FormPositionOptions& options) {
    if (!window.testAttribute(Qt::WA_Resized))
        window.adjustSize();
    QSize size = window.size();
    if (options.defaultWidth > 0)
        size.setWidth(ToPixels(options.defaultWidth));
    if (options.defaultHeight > 0)
        size.setHeight(ToPixels(options.defaultHeight));
    Resize(window, size.expandedTo(window.MinimumFor(size.width()))
                       .boundedTo(RoomOnScreen(*window.screen()).size()));
    if (!options.sizeOnly)
        MoveToMiddle(window, *window.screen());
}

bool LoadFormPosition(AppWindow& window, const FormPositionOptions& options) {
    const auto position = FormPosition::FromText(
        GetRegSetting(KeyOf(window, options), options.defaultValue, options.store));
    if (position && !position->place.isEmpty())
        Restore(window, position->place);
    else
        CenterForm(window, options);
    const QRect given(window.pos(), window.size());
    window.setProperty(givenPlace, given);
    window.setProperty(loadedPlace,
                       position && !position->place.isEmpty() ? position->place : given);
    if (position && position->maximised)
        window.setWindowState(window.windowState() | Qt::WindowMaximized);
    return position.has_value();
}

void SaveFormPosition(const AppWindow& window, const FormPositionOptions& options) {
    if (window.isMinimized())
        return;
    FormPosition position{.maximised = window.isMaximized(), .place = PlaceOf(window)};
    if (position.place == window.property(givenPlace).toRect())
        position.place = window.property(loadedPlace).toRect();
    SaveRegSetting(KeyOf(window, options), position.ToText(), options.store);
}
