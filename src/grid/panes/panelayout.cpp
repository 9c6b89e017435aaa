#include "grid/panes/panelayout.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int bar = SplitterBar::thickness;

// Least sizes.
constexpr int treeWidth = 630;
constexpr int rowsWidth = 2333;      // the filters, the grid, the sub-tables
constexpr int filtersHeight = 1080;  // the caption, the headings, one row and a scroll bar
constexpr int gridHeight = 800;

/// Headings, totals, a scroll bar and about six rows.
constexpr int usefulGridHeight = 2400;
/// All columns of the filters, so that a value stands beside its field.
constexpr int usefulFiltersWidth = 6400;

/// A pane at one end of a length, with a bar between it and the rest.
struct End {
    bool shown = false;
    int wanted = 0;
    int least = 0;

    int LeastWithBar() const { return shown ? bar + least : 0; }
    /// What the user wanted, within the room there is: on a small screen a pane that was made on a
    /// large one gets smaller, and is as large as before when the room is back.
    int SizeIn(int room) const {
        return shown ? std::max(std::min(std::max(wanted, least), room - bar), 0) : 0;
    }
};

/// A length with a pane at either end; what lies between them stretches.
struct Cut {
    int from;
    int to;
    End first;
    int leastMiddle;
    End last;

    int RoomOfEnds() const { return to - from - leastMiddle; }
    /// Where the bar before the last pane begins; without one the middle ends there.
    int LastBar() const {
        return last.shown ? to - bar - last.SizeIn(RoomOfEnds() - first.LeastWithBar()) : to;
    }
    /// Where the bar behind the first pane begins.
    int FirstBar() const { return from + first.SizeIn(LastBar() - from - leastMiddle); }
    int Middle() const { return first.shown ? FirstBar() + bar : from; }
};

struct Cuts {
    Cut columns;  ///< tree, rows, right panel
    Cut rows;     ///< filters, caption and grid, what lies below
    Cut filters;  ///< filters, tip
    Cut below;    ///< sub-tables, pictures
};

/// Returns the height that the caption and the rows keep while the panes above and below them can
/// still shrink: what is useful, but no more than half of a low window.
int KeptHeight(int height, int captionHeight, const End& above, const End& below) {
    const int free = height - above.LeastWithBar() - below.LeastWithBar();
    return std::max(std::min({captionHeight + usefulGridHeight, height / 2, free}),
                    captionHeight + gridHeight);
}

/// The right panel is a column of its own: with it the tip and the pictures stand there, without it
/// beside the filters and the sub-tables.
Cuts CutRoom(const PaneState& state, const PaneNeeds& needs, QSize room) {
    const bool beside = !state.rightPanel;
    const auto end = [&](bool shown, int wanted, int least) {
        return End{shown, int(wanted * needs.textScale), int(least * needs.textScale)};
    };
    const End tree = end(state.tree, state.treeWidth, treeWidth);
    const End rightPanel = end(state.rightPanel, state.rightPanelWidth, PaneState::leastBoxesWidth);
    const End filters = end(state.filterBar, state.filterBarHeight, filtersHeight);
    const End below =
        end(state.subTables || state.pictures, state.subTablesHeight, PaneState::leastHeightBelow);
    const End tip =
        end(beside && state.filterBar && state.tip, state.tipWidth, PaneState::leastTipWidth);
    const End pictures = end(beside && state.subTables && state.pictures, state.picturesWidth,
                             PaneState::leastBoxesWidth);

    const int leastRows = rowsWidth + std::max(tip.LeastWithBar(), pictures.LeastWithBar());
    const Cut columns{0, room.width(), tree, leastRows, rightPanel};
    const int left = columns.Middle();
    const int right = columns.LastBar();
    const int filtersWidth = std::max(
        rowsWidth, std::min(int(usefulFiltersWidth * needs.textScale), (right - left) * 3 / 4));
    const int kept =
        KeptHeight(room.height() - needs.toolbarHeight, needs.captionHeight, filters, below);
    return {.columns = columns,
            .rows = {needs.toolbarHeight, room.height(), filters, kept, below},
            .filters = {left, right, {}, filtersWidth, tip},
            .below = {left, right, {}, rowsWidth, pictures}};
}

QRect Between(int left, int top, int right, int bottom) {
    return right > left && bottom > top ? QRect(left, top, right - left, bottom - top) : QRect();
}

/// What a bar cuts, and which size the user changes by it.
struct BarRole {
    Cut Cuts::*cut;
    End Cut::*pane;
    int PaneState::*size;
};
constexpr BarRole barRoles[paneBarCount] = {
    {&Cuts::rows, &Cut::first, &PaneState::filterBarHeight},
    {&Cuts::rows, &Cut::last, &PaneState::subTablesHeight},
    {&Cuts::columns, &Cut::first, &PaneState::treeWidth},
    {&Cuts::filters, &Cut::last, &PaneState::tipWidth},
    {&Cuts::below, &Cut::last, &PaneState::picturesWidth},
    {&Cuts::columns, &Cut::last, &PaneState::rightPanelWidth},
};

}  // namespace

PaneRects ArrangePanes(const PaneState& state, const PaneNeeds& needs, QSize room) {
    const Cuts cuts = CutRoom(state, needs, room);
    const int top = cuts.rows.from;
    const int bottom = room.height();
    const int edge = room.width();
    const int left = cuts.columns.Middle();
    const int right = cuts.columns.LastBar();  // the edge without a right panel
    const int rows = cuts.rows.Middle();
    const int below = cuts.rows.LastBar();
    const int tip = cuts.filters.LastBar();
    const int pictures = cuts.below.LastBar();
    const bool tipShown = state.filterBar && state.tip;
    const bool gridEndsAbove = state.subTables || (state.pictures && !state.rightPanel);
    const auto when = [](bool shown, const QRect& place) { return shown ? place : QRect(); };

    return {
        .toolbar = Between(0, 0, edge, top),
        .filterBar = when(state.filterBar, Between(left, top, tip, rows - bar)),
        .tip = when(tipShown, Between(tip + bar, top, edge, rows - bar)),
        .tree = when(state.tree, Between(0, top, left - bar, bottom)),
        .caption = Between(left, rows, right, rows + needs.captionHeight),
        .grid = Between(left, rows + needs.captionHeight, right, gridEndsAbove ? below : bottom),
        .subTables = when(state.subTables, Between(left, below + bar, pictures, bottom)),
        .pictures = when(state.pictures,
                         Between(state.subTables || state.rightPanel ? pictures + bar : left,
                                 below + bar, edge, bottom)),
        .rightPanel = when(state.rightPanel, Between(right + bar, tipShown ? rows : top, edge,
                                                     state.pictures ? below : bottom)),
        .bars = {
            when(state.filterBar, Between(left, rows - bar, tipShown ? edge : right, rows)),
            when(state.subTables || state.pictures,
                 Between(gridEndsAbove ? left : right + bar, below, state.pictures ? edge : right,
                         below + bar)),
            when(state.tree, Between(left - bar, top, left, bottom)),
            when(cuts.filters.last.shown, Between(tip, top, tip + bar, rows - bar)),
            when(cuts.below.last.shown, Between(pictures, below + bar, pictures + bar, bottom)),
            when(state.rightPanel, Between(right, top, right + bar, bottom)),
        }};
}

SplitterBar::Limits GetBarLimits(PaneBar which, const PaneState& state, const PaneNeeds& needs,
                                 QSize room) {
    const BarRole& role = barRoles[size_t(which)];
    const Cuts cuts = CutRoom(state, needs, room);
    const Cut& cut = cuts.*role.cut;
    if (role.pane == &Cut::first)
        return {cut.from + cut.first.least, cut.LastBar() - cut.leastMiddle - bar};
    return {cut.Middle() + cut.leastMiddle, cut.to - bar - cut.last.least};
}

PaneState MoveBar(PaneBar which, int place, const PaneState& state, const PaneNeeds& needs,
                  QSize room) {
    const BarRole& role = barRoles[size_t(which)];
    const Cuts cuts = CutRoom(state, needs, room);
    const Cut& cut = cuts.*role.cut;
    PaneState moved = state;
    const int size = role.pane == &Cut::first ? place - cut.from : cut.to - bar - place;
    moved.*role.size = int(std::lround(size / needs.textScale));
    // The tip above the right panel is as wide as that.
    if (which == PaneBar::BesideGrid && state.filterBar && state.tip)
        moved.tipWidth = moved.rightPanelWidth;
    return moved;
}
