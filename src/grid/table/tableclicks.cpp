#include "db/queries/levelvalues.h"
#include "db/records/confidential.h"
#include "db/users/rights.h"
#include "grid/boxes/fieldlink.h"
#include "grid/cells/celltips.h"
#include "grid/cells/otherrecord.h"
#include "grid/columns/columnstate.h"
#include "grid/columns/layoutstore.h"
#include "grid/columns/sortmarks.h"
#include "grid/table/tablegrid.h"
#include "ui/controls/value.h"
#include "ui/looks/colours.h"
#include "ui/looks/icons.h"
#include "util/messages.h"
#include "util/values/number.h"
#include "util/values/value.h"

#include <QGuiApplication>

using namespace Qt::StringLiterals;

namespace {

/// A column was moved; posted, since the move is done after its event.
constexpr int columnMoved = 111;

}  // namespace

// What the mouse does: headings sort, borders change the layout, and buttons in cells open lists
// and links. The rows are drawn here too.

void TableGrid::HeadClick(GridColumn& column) {
    if (!column.HeadSort() || !Commit())
        return;
    const QString field = column.DataField();
    if (!QGuiApplication::keyboardModifiers().testAnyFlags(Qt::ShiftModifier | Qt::ControlModifier |
                                                           Qt::AltModifier)) {
        m_addedLevels.reset();
        SortBy(SortByField(m_table.sort, field));
        return;
    }
    // The release of the key applies the levels, so the grid must get it.
    SetFocusSafe(m_grid);
    m_addedLevels =
        AddSortLevel(m_addedLevels.value_or(m_table.sort), field, !m_addedLevels.has_value());
    ShowSort(*m_grid, *m_addedLevels);
}

void TableGrid::ApplyAddedLevels() {
    if (const std::optional<Sort> levels = std::exchange(m_addedLevels, {}))
        SortBy(*levels);
}

void TableGrid::ColResize(GridColumn&, bool&) {
    if (HasOwnColumns())
        SaveGridColWidths(*m_grid);
}

void TableGrid::RowResize(GridControl&, bool&) {
    SaveGridRowHeight(*m_grid);
}

void TableGrid::ColMove(GridColumn&, int, bool&) {
    m_grid->PostMsg(columnMoved);
}

void TableGrid::PostEvent(GridControl&, int message) {
    if (message != columnMoved)
        return;
    SetExtendRightColumn(*m_grid, false);
    if (HasOwnColumns())
        SaveGridColOrder(*m_grid);
}

void TableGrid::ButtonClick(GridColumn& column) {
    if (!column.CellButton())
        ExplainClosedCell(column);
    else if (LinkKindOf(column) != LinkKind::None)
        OpenLink(column);
    else if (LookupSourceOf(column, m_table.settings).multiple && MayFill(column))
        m_checkedList.Open(column, OfferedValues(m_table.settings, column.DataField()));
}

void TableGrid::OpenLink(GridColumn& column) {
    // The table may be read again or closed while a dialog is open.
    const QPointer<GridColumn> cell(&column);
    const QVariant row = m_grid->Bookmark();
    const auto write = [&](const QString& text) {
        if (cell && m_grid->Bookmark() == row && cell->SetText(text))
            AfterColUpdate(*cell);
    };
    const bool opened = OpenFieldLink({.field = column.DataField(),
                                       .value = column.Text(),
                                       .kind = LinkKindOf(column),
                                       .mayWrite = [&] { return !m_editInForm && MayFill(column); },
                                       .write = write});
    if (!opened && cell) {
        m_brokenLink = cell;
        cell->SetCellButton(GetIcon(u"Unbound"_s));
    }
}

void TableGrid::FetchRowStyle(GridControl&, const QVariant& bookmark, GridStyle& style) {
    const bool marksRow = m_grid->GetMarqueeStyle() == GridControl::FloatingEditor;
    if ((m_colourRules.Rules().empty() && !marksRow) || !m_grid->DataSource())
        return;
    style.Add(ApplyColorizeRools(*m_grid, m_colourRules, Drawn(bookmark)));
}

/// Only the column "ColorExample" asks for this. Its cells show their colour and hide its number.
void TableGrid::FetchCellStyle(GridColumn& column, const QVariant& bookmark, GridStyle& style) {
    const QVariant value = Drawn(bookmark).Fields(column.DataField()).Value();
    if (const std::optional<double> number = Values::ReadNumber(Values::ToText(value)))
        style.backColor = style.foreColor = ToColor(qint64(*number));
}

Recordset& TableGrid::Drawn(const QVariant& bookmark) {
    if (!m_drawn)
        m_drawn = m_grid->DataSource()->Clone();
    m_drawn->SetBookmark(bookmark);
    return *m_drawn;
}

/// A confidential value shows only in the current cell on screen, where it is typed. A password
/// never shows, but an account without one does.
void TableGrid::FormatText(GridColumn& column, QString& text, const QVariant& bookmark,
                           bool onPaper) {
    if (column.IsPassword()) {
        if (!text.isEmpty())
            text = maskedValue;
        return;
    }
    const bool isCurrent = column.ColIndex() == m_grid->Col() && bookmark == m_grid->Bookmark();
    if ((onPaper || !isCurrent) && !bookmark.isNull())
        text = maskedValue;
}

void TableGrid::FetchCellTips(GridColumn& column, int, QString& text, bool) {
    SetGridCellTip(column, m_grid->PointAt(m_pointer), text);
}
