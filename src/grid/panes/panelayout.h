#pragma once

#include "ui/controls/splitterbar.h"

#include <QRect>
#include <QSize>

#include <array>

// Where the panes of a grid lie. One pure function from what is shown and how large the user has
// made it to rectangles: no pass depends on an earlier one. Sizes are twips.

enum class PaneBar {
    BelowFilters,
    BelowGrid,
    BesideTree,
    BesideFilters,
    BesideSubTables,
    BesideGrid,
};
inline constexpr int paneBarCount = 6;

/// What is shown, and the sizes that the user has given it.
struct PaneState {
    bool tree = false;
    bool filterBar = false;
    bool tip = false;  ///< only shown beside the filter bar
    bool rightPanel = false;
    bool subTables = false;
    bool pictures = false;

    int treeWidth = 2400;
    int filterBarHeight = 1665;
    int tipWidth = 3333;
    int subTablesHeight = 1960;
    int picturesWidth = 3090;
    int rightPanelWidth = 3333;

    // Smaller ones count as these.
    static constexpr int leastTipWidth = 654;
    static constexpr int leastBoxesWidth = 2400;  ///< the pictures, the right panel
    static constexpr int leastHeightBelow = 945;

    bool operator==(const PaneState&) const = default;
};

/// What texts and buttons need at this font.
struct PaneNeeds {
    int toolbarHeight = 500;
    int captionHeight = 295;
};

/// Whatever is empty is not shown.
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
PaneRects ArrangePanes(const PaneState& state, const PaneNeeds& needs, QSize room);

/// Between which places the user may drag a bar.
SplitterBar::Limits GetBarLimits(PaneBar bar, const PaneState& state, const PaneNeeds& needs,
                                 QSize room);
/// The sizes after a bar was let go of there.
PaneState MoveBar(PaneBar bar, int place, const PaneState& state, const PaneNeeds& needs,
                  QSize room);
