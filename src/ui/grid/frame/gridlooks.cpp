#include "ui/grid/frame/gridscale.h"
#include "ui/grid/gridcontrol.h"
#include "ui/grid/gridparts.h"
#include "ui/looks/twips.h"
#include "ui/windows/runlater.h"

#include <QEvent>
#include <QHeaderView>
#include <QScrollBar>

#include <algorithm>

// These functions set how the grid looks, and find what is at a point.

template <class T>
void GridControl::Set(T GridSettings::*member, const T& value) {
    if (d->settings.*member == value)
        return;
    d->settings.*member = value;
    d->frame.LayOut();
}

int GridControl::RowHeight() const {
    return d->settings.rowHeight;
}

void GridControl::SetRowHeight(double twips) {
    Set(&GridSettings::rowHeight, int(twips));
}

GridControl::MarqueeStyle GridControl::GetMarqueeStyle() const {
    return d->settings.marquee;
}

void GridControl::SetMarqueeStyle(MarqueeStyle value) {
    Set(&GridSettings::marquee, value);
}

int GridControl::HeadLines() const {
    return d->settings.headLines;
}

void GridControl::SetHeadLines(int value) {
    Set(&GridSettings::headLines, value);
}

bool GridControl::ColumnHeaders() const {
    return d->settings.columnHeaders;
}

void GridControl::SetColumnHeaders(bool value) {
    Set(&GridSettings::columnHeaders, value);
}

bool GridControl::RecordSelectors() const {
    return d->settings.recordSelectors;
}

void GridControl::SetRecordSelectors(bool value) {
    Set(&GridSettings::recordSelectors, value);
}

bool GridControl::ColumnFooters() const {
    return d->settings.columnFooters;
}

void GridControl::SetColumnFooters(bool value) {
    Set(&GridSettings::columnFooters, value);
}

QColor GridControl::BackColor() const {
    return d->settings.backColor;
}

void GridControl::SetBackColor(const QColor& value) {
    Set(&GridSettings::backColor, value);
}

QColor GridControl::EmptyColor() const {
    return d->settings.emptyColor;
}

void GridControl::SetEmptyColor(const QColor& value) {
    Set(&GridSettings::emptyColor, value);
}

void GridControl::SetFooterBackColor(const QColor& value) {
    Set(&GridSettings::footerBackColor, value);
}

bool GridControl::ExtendRightColumn() const {
    return d->settings.extendRightColumn;
}

void GridControl::SetExtendRightColumn(bool extend) {
    d->settings.extendRightColumn = extend;
    d->frame.PlaceColumns();
}

void GridControl::SetFont(const QFont& font) {
    setFont(font);
}

void GridControl::changeEvent(QEvent* event) {
    QFrame::changeEvent(event);
    if (!d)
        return;
    if (event->type() == QEvent::FontChange || event->type() == QEvent::EnabledChange)
        d->frame.LayOut();
}

GridControl::CellTips GridControl::GetCellTips() const {
    return d->settings.cellTips;
}

void GridControl::SetCellTips(CellTips tips) {
    d->settings.cellTips = tips;
}

int GridControl::TipDelay() const {
    return d->settings.tipDelay;
}

void GridControl::SetTipDelay(int milliseconds) {
    d->settings.tipDelay = milliseconds;
}

void GridControl::Refresh() {
    d->view.RepaintCells();
}

bool GridControl::Grouping() const {
    return d->settings.grouping;
}

void GridControl::SetGrouping(bool on) {
    if (!on)
        SetGroupColumns({});
    Set(&GridSettings::grouping, on);
}

QList<GridColumn*> GridControl::GroupColumns() const {
    return d->columns.Grouped();
}

void GridControl::SetGroupColumns(const QList<GridColumn*>& columns) {
    d->columns.Group(columns);
}

QList<QList<GridColumn*>> GridControl::Splits() const {
    const QList<GridColumn*> all = d->columns.OnScreen();
    const qsizetype grouped = d->columns.Grouped().size();
    if (grouped == 0)
        return {all};
    return {all.first(grouped), all.sliced(grouped)};
}

GridControl::Place GridControl::PointAt(QPoint point) const {
    return d->frame.PlaceAt(point / TwipsPerPixel);
}

int GridControl::RowAt(int y) const {
    const int inRows = d->view.viewport()->mapFrom(this, QPoint(0, y / TwipsPerPixel)).y();
    const int line = d->view.rowAt(inRows);
    return line < 0 ? -1 : line - d->view.TopLine();
}

int GridControl::ColAt(int x) const {
    return d->view.columnAt(d->view.viewport()->mapFrom(this, QPoint(x / TwipsPerPixel, 0)).x());
}

QRect GridControl::CellOnScreen(const GridColumn& column) const {
    const QRect cell = d->view.CellRect(d->cursor.Line(), column);
    return {d->view.viewport()->mapToGlobal(cell.topLeft()), cell.size()};
}

int GridControl::ColumnLeft(const GridColumn& column) const {
    const QPoint corner = d->view.ColumnRect(column).topLeft();
    return ToTwips(d->view.viewport()->mapTo(this, corner).x());
}

void GridControl::PostMsg(int message) {
    const auto deliver = [this, message] {
        if (DataSource())
            d->Tell([&](GridEvents& events) { events.PostEvent(*this, message); });
    };
    RunLater(this, deliver);
}

QSize GridControl::sizeHint() const {
    const int lines = std::clamp(d->model.rowCount(), 1, 8);
    int width = d->view.verticalScrollBar()->sizeHint().width() + 2 * frameWidth();
    if (RecordSelectors())
        width += d->view.verticalHeader()->sizeHint().width();
    for (const GridColumn* column : d->columns.InOrder())
        width += column->Visible() ? ToScaledPixels(column->Width()) : 0;
    int height = lines * d->view.LineHeight() + 2 * frameWidth();
    if (ColumnHeaders())
        height += d->view.horizontalHeader()->sizeHint().height();
    return {width, height};
}
