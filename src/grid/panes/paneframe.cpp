/*
 * Lays out the panes of a grid window and the bars between them without a `QLayout`. `Arrange` has
 * `ArrangePanes` compute all rectangles in twips from the state, the needs and the present size,
 * and `Place` turns them into pixels. Dragging a bar ends in `Release`, which derives a new state,
 * arranges again and emits `Moved`.
 */
#include "grid/panes/paneframe.h"

#include "ui/controls/find.h"
#include "ui/looks/fonts.h"
#include "ui/looks/twips.h"

#include <QEvent>

#include <algorithm>

namespace {

struct BarKind {
    const char* name;
    Qt::Orientation movement;
};
// The order must be that of `PaneBar`, since the constructor uses one index for both.
constexpr BarKind barKinds[paneBarCount] = {
    {"picHDBelowFiltersAboveGrid", Qt::Vertical}, {"picHD2BelowGridAboveSub", Qt::Vertical},
    {"picVDBetweenTreeAndGrid", Qt::Horizontal},  {"picVD2BetweenFiltersAndTip", Qt::Horizontal},
    {"picVD3BetweenSubAndPic", Qt::Horizontal},   {"picVD4BetweenMainAndRight", Qt::Horizontal},
};

/// Edges are rounded, not sizes, so that neighbours stay neighbours.
QRect PixelsOf(const QRect& twips) {
    // If one pane ends at 22 twips and the next begins there, both edges come from `ToPixels(22)`,
    // so no gap or overlap arises. Rounding each width by itself could be a pixel off.
    const QPoint from(ToPixels(twips.x()), ToPixels(twips.y()));
    const QPoint to(ToPixels(twips.x() + twips.width()), ToPixels(twips.y() + twips.height()));
    return {from, QSize(to.x() - from.x(), to.y() - from.y())};
}

// An empty rectangle means that the pane is not shown. It is hidden and keeps its last geometry.
void Place(QWidget& widget, const QRect& twips) {
    if (!twips.isEmpty())
        widget.setGeometry(PixelsOf(twips));
    widget.setVisible(!twips.isEmpty());
}

}  // namespace

PaneFrame::PaneFrame(const Panes& panes, QWidget* parent) : QWidget(parent), m_panes(panes) {
    // This is the tab order too: the rows follow their filters.
    for (QWidget* pane : {panes.toolbar, panes.tree, panes.filterBar, panes.tip, panes.caption,
                          panes.grid, panes.subTables, panes.pictures, panes.rightPanel})
        pane->setParent(this);
    for (int i = 0; i < paneBarCount; ++i) {
        const auto which = PaneBar(i);
        // The bar asks for its limits through this function, so they follow the state and size at
        // that moment, not those at construction.
        m_bars[i] = Named<SplitterBar>(
            barKinds[i].name, barKinds[i].movement,
            [this, which] { return GetBarLimits(which, m_state, Needs(), ToTwips(size())); }, this);
        connect(m_bars[i], &SplitterBar::Released, this, [this, which] { Release(which); });
    }
    Arrange();
}

void PaneFrame::SetState(const PaneState& state) {
    m_state = state;
    Arrange();
}

PaneNeeds PaneFrame::Needs() const {
    // The default values serve as lower bounds for panes whose size hint is smaller.
    const PaneNeeds least;
    const auto height = [](const QWidget* pane) { return ToTwips(pane->sizeHint().height()); };
    return {.toolbarHeight = std::max(height(m_panes.toolbar), least.toolbarHeight),
            .captionHeight = std::max(height(m_panes.caption), least.captionHeight),
            .textScale = TextScale()};
}

PaneRects PaneFrame::Rects() const {
    return ArrangePanes(m_state, Needs(), ToTwips(size()));
}

void PaneFrame::Arrange() {
    const PaneRects rects = Rects();
    Place(*m_panes.toolbar, rects.toolbar);
    Place(*m_panes.filterBar, rects.filterBar);
    Place(*m_panes.tip, rects.tip);
    Place(*m_panes.tree, rects.tree);
    Place(*m_panes.caption, rects.caption);
    Place(*m_panes.grid, rects.grid);
    Place(*m_panes.subTables, rects.subTables);
    Place(*m_panes.pictures, rects.pictures);
    Place(*m_panes.rightPanel, rects.rightPanel);
    for (size_t i = 0; i < m_bars.size(); ++i)
        Place(*m_bars[i], rects.bars[i]);
}

void PaneFrame::Release(PaneBar which) {
    const SplitterBar& bar = *m_bars[size_t(which)];
    // A mere click keeps the size that the user gave the pane on a larger screen.
    if (bar.geometry() == PixelsOf(Rects().Bar(which)))
        return;
    // Arranges the panes before `Moved` goes out, so whoever handles it finds them in their new
    // places.
    SetState(MoveBar(which, bar.Place(), m_state, Needs(), ToTwips(size())));
    Q_EMIT Moved(which);
}

// Qt posts `LayoutRequest` to the parent when the size hint of a child changes, even where no
// layout is installed.
bool PaneFrame::event(QEvent* event) {
    // A pane needs another height: other fonts, captions below the pictures of its buttons.
    if (event->type() == QEvent::LayoutRequest)
        Arrange();
    return QWidget::event(event);
}

void PaneFrame::resizeEvent(QResizeEvent*) {
    // `m_state` is only read here, so panes squeezed by a small window get their size back when it
    // grows.
    Arrange();
}
