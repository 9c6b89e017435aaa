#include "ui/grid/frame/gridframe.h"

#include "ui/grid/frame/gridheader.h"
#include "ui/grid/frame/gridscale.h"
#include "ui/grid/frame/gridselectors.h"
#include "ui/grid/gridparts.h"
#include "ui/looks/twips.h"

#include <QApplication>
#include <QScopedValueRollback>
#include <QVBoxLayout>

#include <algorithm>
#include <utility>

GridFrame::GridFrame(GridParts& parts)
    : m_parts(parts), m_area(parts), m_footer(parts), m_scrollBar(Qt::Horizontal, &parts.grid) {
    parts.view.setHorizontalHeader(new GridHeader(parts));
    parts.view.setVerticalHeader(new GridSelectors(parts));
    auto* layout = new QVBoxLayout(&parts.grid);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    for (QWidget* part : {static_cast<QWidget*>(&m_area), static_cast<QWidget*>(&parts.view),
                          static_cast<QWidget*>(&m_footer), static_cast<QWidget*>(&m_scrollBar)})
        layout->addWidget(part);

    QScrollBar* inner = parts.view.horizontalScrollBar();
    connect(inner, &QScrollBar::rangeChanged, this, [this, inner](int least, int most) {
        m_scrollBar.setPageStep(inner->pageStep());
        m_scrollBar.setSingleStep(inner->singleStep());
        m_scrollBar.setRange(least, most);
        m_scrollBar.setVisible(most > least);
    });
    connect(inner, &QScrollBar::valueChanged, &m_scrollBar, &QScrollBar::setValue);
    connect(&m_scrollBar, &QScrollBar::valueChanged, inner, &QScrollBar::setValue);
    // Only scrolling by the user emits this signal, not scrolling by the program.
    for (const QScrollBar* bar : {&m_scrollBar, parts.view.verticalScrollBar()}) {
        connect(bar, &QScrollBar::actionTriggered, this, [this] {
            m_parts.Tell([this](GridEvents& events) { events.Scroll(m_parts.grid); });
        });
    }
    connect(qApp, &QApplication::focusChanged, this,
            [this](const QWidget*, const QWidget* now) { FollowFocus(now); });
}

void GridFrame::LayOut() {
    const GridSettings& settings = m_parts.settings;
    GridView& view = m_parts.view;
    m_area.setVisible(settings.grouping);
    m_footer.setVisible(settings.columnFooters);
    m_footer.updateGeometry();
    view.horizontalHeader()->setVisible(settings.columnHeaders);
    view.verticalHeader()->setVisible(settings.recordSelectors);
    const int lineHeight =
        std::max(ToScaledPixels(settings.rowHeight), m_parts.grid.fontMetrics().height() + 5);
    if (view.verticalHeader()->defaultSectionSize() != lineHeight)
        view.verticalHeader()->setDefaultSectionSize(lineHeight);
    view.Rearrange();
    m_area.update();
    m_footer.update();
    view.horizontalHeader()->viewport()->update();
    view.RepaintCells();
}

void GridFrame::PlaceColumns() {
    if (m_placing) {
        m_placeAgain = true;
        return;
    }
    const QScopedValueRollback placing(m_placing, true);
    // Another width can show or hide a scroll bar, which changes the room for the last column.
    for (int tries = 0; tries < 3; ++tries) {
        m_placeAgain = false;
        PlaceOnce();
        if (!m_placeAgain)
            break;
    }
    m_area.update();
    m_footer.update();
}

void GridFrame::PlaceOnce() {
    QHeaderView& header = *m_parts.view.horizontalHeader();
    QList<GridColumn*> shown = m_parts.columns.OnScreen();
    for (int place = 0; place < shown.size(); ++place) {
        const int index = shown[place]->ColIndex();
        if (header.visualIndex(index) != place)
            header.moveSection(header.visualIndex(index), place);
        if (header.isSectionHidden(index) == shown[place]->Visible())
            header.setSectionHidden(index, !shown[place]->Visible());
    }
    erase_if(shown, [](const GridColumn* column) { return !column->Visible(); });
    int room = m_parts.view.viewport()->width();
    for (const GridColumn* column : shown) {
        const bool stretches = m_parts.settings.extendRightColumn && column == shown.last();
        const int own = ToScaledPixels(column->Width());
        const int width = stretches ? std::max(own, room) : own;
        if (header.sectionSize(column->ColIndex()) != width)
            header.resizeSection(column->ColIndex(), width);
        room -= own;
    }
}

void GridFrame::FollowScrolling() {
    m_footer.update();
}

GridControl::Place GridFrame::PlaceAt(QPoint point) const {
    const GridView& view = m_parts.view;
    const QPoint inView = view.mapFrom(&m_parts.grid, point);
    const QPoint inRows = view.viewport()->mapFrom(&view, inView);
    if (inRows.x() < 0 || view.columnAt(inRows.x()) < 0)
        return GridControl::Place::Outside;
    if (view.horizontalHeader()->isVisible() &&
        view.horizontalHeader()->geometry().contains(inView))
        return GridControl::Place::Header;
    if (m_footer.isVisible() && m_footer.geometry().contains(point))
        return GridControl::Place::Footer;
    const bool onRow = view.viewport()->rect().contains(inRows) && view.rowAt(inRows.y()) >= 0;
    return onRow ? GridControl::Place::Data : GridControl::Place::Outside;
}

void GridFrame::TellMouse(const QWidget& part, QPoint point, MouseEvent event,
                          Qt::MouseButton button) {
    const QPoint place = part.mapTo(&m_parts.grid, point) * TwipsPerPixel;
    m_parts.tips.Hide();
    m_parts.Tell([&](GridEvents& events) { (events.*event)(m_parts.grid, button, place); });
}

void GridFrame::TellMouseUp(const QWidget& part, QPoint point, Qt::MouseButton button) {
    const QPointer<GridControl> grid(&m_parts.grid);
    const QPoint place = part.mapTo(grid, point);
    TellMouse(part, point, &GridEvents::MouseUp, button);
    if (grid && button == Qt::RightButton)
        Q_EMIT grid->customContextMenuRequested(place);
}

void GridFrame::TellMouseMove(const QWidget& part, QPoint point) {
    const QPoint place = part.mapTo(&m_parts.grid, point);
    m_parts.tips.Follow(place);
    m_parts.Tell(
        [&](GridEvents& events) { events.MouseMove(m_parts.grid, place * TwipsPerPixel); });
}

void GridFrame::FollowFocus(const QWidget* now) {
    // The grid counts as focused while a list, menu, message box or other window has the focus.
    if (!now || now->window() != m_parts.grid.window())
        return;
    const bool hasFocus = now == &m_parts.grid || m_parts.grid.isAncestorOf(now);
    if (std::exchange(m_hasFocus, hasFocus) == hasFocus)
        return;
    m_parts.view.RepaintCells();
    m_parts.Tell([&](GridEvents& events) {
        hasFocus ? events.GotFocus(m_parts.grid) : events.LostFocus(m_parts.grid);
    });
}
