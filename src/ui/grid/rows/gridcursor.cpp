#include "ui/grid/rows/gridcursor.h"

#include "ui/grid/gridparts.h"
#include "util/values/value.h"

#include <utility>

GridCursor::GridCursor(GridParts& parts) : QItemSelectionModel(&parts.model), m_parts(parts) {}

int GridCursor::Line() const {
    return m_onEmptyLine ? m_parts.model.EmptyLine() : m_parts.model.CurrentLine();
}

bool GridCursor::MoveTo(int line, GridColumn& column) {
    const bool otherLine = line != Line();
    if (!otherLine && &column == m_column)
        return true;
    bool cancel = false;
    const auto ask = [&](GridEvents& events) { events.BeforeRowChange(m_parts.grid, cancel); };
    if (otherLine && (!m_parts.Tell(ask) || cancel))
        return false;
    // Saving the present row may requery the recordset, which then also holds what others have
    // added. So the new row is found again by its bookmark, and the empty line as the last one.
    const bool saves = otherLine && (m_parts.row.IsPending() || m_parts.cell.IsOpen());
    const QVariant bookmark = saves ? m_parts.model.Bookmark(line) : Values::Null();
    const bool toNewRow = line == m_parts.model.EmptyLine();
    const int fromTop = line - m_parts.view.TopLine();
    if (!m_parts.cell.Close(otherLine) || (otherLine && !m_parts.row.Write()))
        return false;
    if (m_parts.columns.IndexOf(column) < 0)
        return false;
    m_column = &column;
    const bool isThere = !otherLine || GoTo(line, bookmark, toNewRow);
    // The second half of a double click must not hit another row.
    if (saves)
        m_parts.grid.Scroll(0, Line() - m_parts.view.TopLine() - fromTop);
    Show();
    Tell();
    // What the user does next is not meant for the row that is in its place now.
    return isThere || m_parts.Refuse(DbError::ChosenRowGone());
}

bool GridCursor::GoTo(int line, const QVariant& bookmark, bool toNewRow) {
    const auto hold = HoldHere();
    const std::shared_ptr<Recordset> rows = m_parts.model.Rows();
    if (!m_parts.model.IsOpen() || m_parts.grid.SetBookmark(bookmark))
        return true;
    // If the row was deleted, the one that is now in its place becomes current. The empty line may
    // have moved up, since discarding a new row removes a line above it.
    const int emptyLine = m_parts.model.EmptyLine();
    const bool toEmptyLine = emptyLine >= 0 && (toNewRow || line >= emptyLine);
    rows->SetAbsolutePosition(toEmptyLine ? qint64(Recordset::AfterLast)
                                          : std::min<qint64>(line + 1, rows->RecordCount()));
    m_onEmptyLine = toEmptyLine;
    return !Values::HasValue(bookmark);
}

void GridCursor::BackToEmptyLine() {
    m_onEmptyLine = m_parts.model.EmptyLine() >= 0;
    Show();
}

void GridCursor::Follow() {
    m_onEmptyLine = false;
    if (m_parts.cell.IsOpen() && m_parts.cell.Line() != Line())
        m_parts.cell.Cancel();
    Show();
    Tell();
}

void GridCursor::StartAnew(bool bound) {
    m_onEmptyLine = false;
    m_changed = true;
    if (bound)
        m_told = {};
    m_parts.cell.Cancel();
    CheckColumn();
    Show();
    Tell();
}

void GridCursor::ColumnsChanged() {
    const GridColumn* before = m_column;
    CheckColumn();
    if (m_column != before)
        m_parts.cell.Cancel();
    if (currentIndex().column() != (m_column ? m_column->ColIndex() : -1))
        Show();
    Tell();
}

void GridCursor::CheckColumn() {
    const GridColumns& columns = m_parts.columns;
    const bool known = m_column && columns.IndexOf(*m_column) >= 0;
    if (known && m_column->Visible() && m_column->AllowFocus())
        return;
    const qsizetype place = known ? columns.OnScreen().indexOf(m_column) : 0;
    m_column = columns.IsEmptyState() ? nullptr : columns.FocusableFrom(place, 1);
    if (!m_column && !columns.IsEmptyState())
        m_column = columns.FocusableFrom(place, -1);
}

void GridCursor::Tell() {
    if (m_holds > 0)
        return;
    const Spot here = Here();
    if (here == m_told && !m_changed)
        return;
    m_changed = false;
    const Spot last = std::exchange(m_told, here);
    if (here.bookmark != last.bookmark)
        m_parts.marks.TurnTo(here.bookmark);
    m_parts.Tell(
        [&](GridEvents& events) { events.RowColChange(m_parts.grid, last.bookmark, last.column); });
}

GridCursor::Spot GridCursor::Here() const {
    return {m_parts.model.Bookmark(Line()), m_onEmptyLine || m_parts.row.IsNew(),
            m_column ? m_column->ColIndex() : -1};
}

void GridCursor::Show() {
    const QModelIndex index =
        m_column ? m_parts.model.index(Line(), m_column->ColIndex()) : QModelIndex();
    QItemSelectionModel::setCurrentIndex(index, NoUpdate);
    m_parts.view.ShowCurrentCell();
}

void GridCursor::setCurrentIndex(const QModelIndex& index, QItemSelectionModel::SelectionFlags) {
    if (index.isValid())
        MoveTo(index.row(), m_parts.columns[index.column()]);
}
