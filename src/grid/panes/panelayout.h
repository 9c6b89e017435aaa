#pragma once

#include "ui/controls/splitterbar.h"

#include <QRect>
#include <QSize>

#include <array>

// These functions calculate where the panes of a grid lie, from which panes are shown and the sizes
// that the user gave them. They keep no state. All sizes are in twips.

enum class PaneBar {
    BelowFilters,
    BelowGrid,
    BesideTree,
    BesideFilters,
    BesideSubTables,
    BesideGrid,
};
inline constexpr int paneBarCount = 6;

/// Which panes are shown, and the sizes that the user has given them.
struct PaneState {
    bool tree = false;
    bool filterBar = false;
    bool tip = false;  ///< Shown only together with the filter bar.
    bool rightPanel = false;
    bool subTables = false;
    bool pictures = false;

    int treeWidth = 2400;
    int filterBarHeight = 1665;
    int tipWidth = 3333;
    int subTablesHeight = 1960;
    int picturesWidth = 3090;
    int rightPanelWidth = 3333;

    // A smaller stored size is raised to these.
    static constexpr int leastTipWidth = 654;
    static constexpr int leastBoxesWidth = 2400;  ///< Of the pictures and the right panel.
    static constexpr int leastHeightBelow = 945;

    bool operator==(const PaneState&) const = default;
};

/// What the panes need with the current font.
struct PaneNeeds {
    int toolbarHeight = 500;
    int captionHeight = 295;
    /// The sizes in `PaneState` are multiplied by this.
    double textScale = 1;
};

/// The place of each pane and bar. An empty rectangle means that it is hidden.
struct PaneRects {
    QRect toolbar;
    QRect filterBar;
    QRect tip;
    QRect tree;
    QRect caption;
    QRect grid;
    QRect subTables;
    QRect pictures;
    QRect rightPanel;
    std::array<QRect, paneBarCount> bars;

    const QRect& Bar(PaneBar bar) const { return bars[size_t(bar)]; }
};
/// Lays the panes out in `room`. When it is too low, the filter bar shrinks first, then the
/// sub-tables, and the rows last.
PaneRects ArrangePanes(const PaneState& state, const PaneNeeds& needs, QSize room);

/// Returns the range within which the user may drag a bar.
SplitterBar::Limits GetBarLimits(PaneBar bar, const PaneState& state, const PaneNeeds& needs,
                                 QSize room);
/// Returns `state` with the sizes that result from dropping a bar at `place`.
PaneState MoveBar(PaneBar bar, int place, const PaneState& state, const PaneNeeds& needs,
                  QSize room);
