#pragma once

#include <QList>

class GridColumn;
class QKeyEvent;
struct GridParts;

// What the user does to columns by hand. The host is told, and may refuse a width or a place.

/// After the column got another width than it had.
void FinishSizing(GridParts& parts, GridColumn& column, int widthBefore);
void MoveByHand(GridParts& parts, GridColumn& column, int order);
void GroupByHand(GridParts& parts, const QList<GridColumn*>& columns);

/// Alt with Left and Right sizes the current column. With Shift too they move it, Up makes groups
/// of it, and Down ends the last grouping. False: another key.
bool ArrangeByKey(GridParts& parts, const QKeyEvent& event);
