/*
 * Reads a user's stored column numbers from text and applies widths, visibility and places to a
 * grid.
 */
#include "grid/columnlayout.h"

#include "ui/grid/gridcontrol.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

// "Home Phone=2080 ID=430" gives 2080 for "Home Phone" and 430 for "ID". If a name occurs twice,
// the last number counts, and one too large for an int becomes 0.
QHash<QString, int> ColumnLayout::NumbersFromText(const QString& text) {
    // Names of fields may hold blanks.
    static const QRegularExpression item(u"(\\S.*?)=(-?\\d+)(?=\\s|$)"_s);
    QHash<QString, int> numbers;
    for (const QRegularExpressionMatch& match : item.globalMatch(text))
        numbers.insert(match.captured(1), match.captured(2).toInt());
    return numbers;
}

void ColumnLayout::ApplyTo(GridControl& grid) const {
    QList<GridColumn*> placed;
    for (GridColumn* column : grid.ColumnsInOrder()) {
        const QString field = column->DataField();
        if (widths.contains(field))
            column->SetWidth(widths[field]);
        if (shown.contains(field))
            column->SetVisible(shown[field] != 0);
        if (places.contains(field))
            placed += column;
    }
    // Columns are placed from left to right, so that a later move doesn't push aside one already
    // placed. Place 1 becomes order 0.
    std::ranges::sort(placed, {},
                      [this](const GridColumn* column) { return places[column->DataField()]; });
    for (GridColumn* column : placed)
        column->SetOrder(places[column->DataField()] - 1);
}
