/*
 * Answers grid events for sorting, layout and painting. A plain click on a heading sorts at once,
 * while clicks with a modifier key gather levels in m_addedLevels until ApplyAddedLevels is
 * called. Painting reads its values through a clone of the recordset, which a derived class must
 * drop with ForgetDrawn when the recordset is replaced.
 */
#include "grid/panes/tablerows.h"

#include "grid/cells/celltips.h"
#include "grid/columns/columnstate.h"
#include "grid/columns/layoutstore.h"
#include "grid/columns/sortmarks.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/colours.h"
#include "util/values/number.h"
#include "util/values/value.h"

#include <QGuiApplication>

using namespace Qt::StringLiterals;

namespace {

/// A column was moved; posted, since the move is done after its event.
constexpr int columnMoved = 111;

}  // namespace

void TableRows::HeadClick(GridColumn& column) {
    // The edited row must be saved before sorting; if it is refused, neither the order nor the
    // gathered levels change.
    if (!column.HeadSort() || !Commit())
        return;
    const QString field = column.DataField();
    if (!QGuiApplication::keyboardModifiers().testAnyFlags(Qt::ShiftModifier | Qt::ControlModifier |
                                                           Qt::AltModifier)) {
        // Otherwise levels gathered earlier would replace this sort when the key is released.
        m_addedLevels.reset();
        ApplySort(SortToText(SortByField(PresentSort(), field)));
        return;
    }
    // The release of the key applies the levels, so the grid must get it.
    SetFocusSafe(&column.Grid());
    // The first such click starts from the present sort, later ones from the levels gathered so
    // far. The last argument is true only for the first.
    m_addedLevels =
        AddSortLevel(m_addedLevels.value_or(PresentSort()), field, !m_addedLevels.has_value());
    // Only the marks in the headings change here; the rows keep their order until the levels are
    // applied.
    ShowSort(column.Grid(), *m_addedLevels);
}

void TableRows::ApplyAddedLevels() {
    // The levels are taken out before sorting, so a second call does nothing.
    if (const std::optional<Sort> levels = std::exchange(m_addedLevels, {}))
        ApplySort(SortToText(*levels));
}

void TableRows::ColResize(GridColumn& column, bool&) {
    if (HasOwnColumns())
        SaveGridColWidths(column.Grid());
}

void TableRows::RowResize(GridControl& grid, bool&) {
    SaveGridRowHeight(grid);
}

void TableRows::ColMove(GridColumn& column, int, bool&) {
    column.Grid().PostMsg(columnMoved);
}

void TableRows::PostEvent(GridControl& grid, int message) {
    if (message != columnMoved)
        return;
    // The layout is saved after the move is complete; saved in ColMove, it would still be the old
    // order.
    SetExtendRightColumn(grid, false);
    if (HasOwnColumns())
        SaveGridColOrder(grid);
}

void TableRows::FetchRowStyle(GridControl& grid, const QVariant& bookmark, GridStyle& style) {
    const bool marksRow = grid.GetMarqueeStyle() == GridControl::FloatingEditor;
    // With nothing to colour or mark, this returns before a clone is made.
    if ((m_colourRules.Rules().empty() && !marksRow) || !grid.DataSource())
        return;
    style.Add(ApplyColorizeRools(grid, m_colourRules, Drawn(grid, bookmark)));
}

/// Only the column "ColorExample" asks for this. Its cells show their colour and hide its number.
void TableRows::FetchCellStyle(GridColumn& column, const QVariant& bookmark, GridStyle& style) {
    const QVariant value = Drawn(column.Grid(), bookmark).Fields(column.DataField()).Value();
    // A value that isn't a number leaves the cell's style as it was.
    if (const std::optional<double> number = Values::ReadNumber(Values::ToText(value)))
        style.backColor = style.foreColor = ToColor(qint64(*number));
}

Recordset& TableRows::Drawn(const GridControl& grid, const QVariant& bookmark) {
    if (!m_drawn)
        m_drawn = grid.DataSource()->Clone();
    // Each call moves the same clone, so the returned record holds only until the next call.
    m_drawn->SetBookmark(bookmark);
    return *m_drawn;
}

/// A confidential value shows only in the current cell on screen, where it is typed.
void TableRows::FormatText(GridColumn& column, QString& text, const QVariant& bookmark,
                           bool onPaper) {
    const GridControl& grid = column.Grid();
    const bool isCurrent = column.ColIndex() == grid.Col() && bookmark == grid.Bookmark();
    if ((onPaper || !isCurrent) && !bookmark.isNull())
        text = u"*****"_s;
}

void TableRows::FetchCellTips(GridColumn& column, int, QString& text, bool) {
    // The event brings no position, so the one last stored by MouseMove is used.
    SetGridCellTip(column, column.Grid().PointAt(m_pointer), text);
}
