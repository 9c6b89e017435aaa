#include "ui/grid/input/arranging.h"

#include "ui/grid/frame/gridscale.h"
#include "ui/grid/gridparts.h"

#include <QKeyEvent>

#include <algorithm>

namespace {

void SizeByKey(GridParts& parts, GridColumn& column, int step) {
    constexpr int pixels = 10;
    if (!column.AllowSizing())
        return;
    const int widthBefore = column.Width();
    const int shown = parts.view.columnWidth(column.ColIndex());
    column.SetWidth(FromScaledPixels(std::max(pixels, shown + step * pixels)));
    FinishSizing(parts, column, widthBefore);
}

void MoveByKey(GridParts& parts, GridColumn& column, int step) {
    QList<GridColumn*> places;
    for (GridColumn* other : parts.columns.InOrder()) {
        if (other->Visible() && !parts.columns.Grouped().contains(other))
            places += other;
    }
    const qsizetype place = places.indexOf(&column);
    const GridColumn* next = place < 0 ? nullptr : places.value(place + step);
    if (next && parts.settings.allowColMove)
        MoveByHand(parts, column, next->Order());
}

void GroupByKey(GridParts& parts, GridColumn& column, bool join) {
    QList<GridColumn*> grouped = parts.columns.Grouped();
    if (!parts.settings.grouping || (join ? grouped.contains(&column) : grouped.isEmpty()))
        return;
    if (join)
        grouped += &column;
    else
        grouped.removeLast();
    GroupByHand(parts, grouped);
}

}  // namespace

void FinishSizing(GridParts& parts, GridColumn& column, int widthBefore) {
    if (column.Width() == widthBefore)
        return;
    bool cancel = false;
    parts.Tell([&](GridEvents& events) { events.ColResize(column, cancel); });
    if (cancel)
        column.SetWidth(widthBefore);
}

void MoveByHand(GridParts& parts, GridColumn& column, int order) {
    if (order == column.Order())
        return;
    bool cancel = false;
    parts.Tell([&](GridEvents& events) { events.ColMove(column, order, cancel); });
    if (!cancel)
        column.SetOrder(order);
}

void GroupByHand(GridParts& parts, const QList<GridColumn*>& columns) {
    if (columns == parts.columns.Grouped())
        return;
    parts.columns.Group(columns);
    parts.Tell([&](GridEvents& events) { events.GroupColMove(parts.grid); });
}

bool ArrangeByKey(GridParts& parts, const QKeyEvent& event) {
    const Qt::KeyboardModifiers modifiers = event.modifiers() & ~Qt::KeypadModifier;
    const bool withShift = modifiers == (Qt::AltModifier | Qt::ShiftModifier);
    GridColumn* column = parts.cursor.Column();
    if (!column || !(withShift || modifiers == Qt::AltModifier))
        return false;
    const int key = event.key();
    if (key == Qt::Key_Left || key == Qt::Key_Right)
        (withShift ? MoveByKey : SizeByKey)(parts, *column, key == Qt::Key_Right ? 1 : -1);
    else if (withShift && (key == Qt::Key_Up || key == Qt::Key_Down))
        GroupByKey(parts, *column, key == Qt::Key_Up);
    else
        return false;
    return true;
}
