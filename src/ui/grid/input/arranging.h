#pragma once

#include <QList>

class GridColumn;
class QKeyEvent;
struct GridParts;

// These are called when the user changes columns by mouse or keyboard. The host is informed and may
// refuse a width or a place.

/// Called when the user has changed the width. Restores the old width if the host refuses.
void FinishSizing(GridParts& parts, GridColumn& column, int widthBefore);
void MoveByHand(GridParts& parts, GridColumn& column, int order);
void GroupByHand(GridParts& parts, const QList<GridColumn*>& columns);

/// Handles Alt with arrow keys for the current column. Left and Right change its width. With Shift
/// they move it, Up groups the rows by it, and Down removes the last group. Returns false for any
/// other key.
bool ArrangeByKey(GridParts& parts, const QKeyEvent& event);
