/*
 * Turns calls on the grid into calls on the parts held in `d`: the model with the recordset, the
 * cursor, the row in edit, the open cell, the columns and the view. Apart from `m_table`, the
 * state used here lives in those parts, so a getter asks the part that owns the value. Changing
 * the source and withdrawing the empty line first go through `row.Leave()` and stop if it refuses.
 * Moves go to the cursor or to the recordset, and the two are kept on the same row.
 */
#include "ui/grid/gridcontrol.h"

#include "ui/grid/gridparts.h"
#include "ui/looks/twips.h"
#include "util/values/value.h"

#include <QHeaderView>
#include <QScrollBar>

#include <algorithm>

// `d` is still null while `GridParts` is being constructed, so that constructor may keep the
// reference to the grid but must not call methods that use `d`. `LayOut` runs from the body, when
// `d` is set.
GridControl::GridControl(QWidget* parent) : QFrame(parent), d(std::make_unique<GridParts>(*this)) {
    setFrameShape(StyledPanel);
    setFocusProxy(&d->view);
    d->frame.LayOut();
}

// Defined here because the header only declares `GridParts`, and `unique_ptr` needs the complete
// type to delete it.
GridControl::~GridControl() = default;

void GridControl::SetEvents(GridEvents* events) {
    d->SetEvents(events);
}

GridEvents& GridControl::Events() const {
    return *d->events;
}

// Rows.

std::shared_ptr<Recordset> GridControl::DataSource() const {
    return d->model.Rows();
}

// The accessible name is copied from `m_table` at this point, so `SetTable` has to come first; a
// later `SetTable` does not change the name.
bool GridControl::SetDataSource(std::shared_ptr<Recordset> rows) {
    if (!d->row.Leave())
        return false;
    // Screen readers meet the view, which has the focus.
    d->view.setAccessibleName(m_table.caption);
    // The marks are bookmarks of the old recordset and mean nothing in the new one, so they go
    // before it is attached.
    d->marks.Set({});
    d->model.Attach(std::move(rows));
    d->cursor.StartAnew(true);
    return true;
}

// Takes the same path as a new source: an edited row is saved first, and the marks are lost.
void GridControl::ReBind() {
    SetDataSource(DataSource());
}

void GridControl::ClearFields() {
    // An open cell belongs to one of the columns, so it must be gone before they are.
    d->cell.Cancel();
    d->columns.Clear();
}

bool GridControl::HasDataColumns() const {
    return !d->columns.IsEmptyState();
}

QVariant GridControl::Bookmark() const {
    return d->model.Bookmark(d->cursor.Line());
}

bool GridControl::SetBookmark(const QVariant& bookmark) {
    const std::shared_ptr<Recordset> rows = DataSource();
    if (!d->model.IsOpen() || !Values::HasValue(bookmark))
        return false;
    try {
        rows->SetBookmark(bookmark);
    } catch (const DbError&) {
        return false;
    }
    // The recordset makes the move and the grid follows. The comparison catches a move that raised
    // no error but did not end on the wanted row.
    return Bookmark() == bookmark;
}

int GridControl::Row() const {
    const int row = d->cursor.Line() - d->view.TopLine();
    return d->cursor.Line() >= 0 && row >= 0 && row < VisibleRows() ? row : -1;
}

bool GridControl::SetRow(int line) {
    GridColumn* column = d->cursor.Column();
    return column && line >= 0 && line < VisibleRows() &&
           d->cursor.MoveTo(d->view.TopLine() + line, *column);
}

int GridControl::VisibleRows() const {
    return d->view.ShownLines();
}

// The scroll bar limits its own value, so too many rows just stop at the end. Columns are counted
// in screen order without the hidden ones. If columns 4, 0 and 2 are shown and 0 is leftmost,
// moving by 5 gives place 6, which is limited to 2, so column 2 comes to the left.
void GridControl::Scroll(int columns, int rows) {
    QScrollBar& bar = *d->view.verticalScrollBar();
    bar.setValue(bar.value() + rows);
    if (columns == 0)
        return;
    QList<GridColumn*> shown = d->columns.OnScreen();
    erase_if(shown, [](const GridColumn* column) { return !column->Visible(); });
    const int left = LeftCol();
    // Without a leftmost column there is no place to count from, and `shown` may be empty, which
    // `clamp` could not handle.
    if (left >= 0) {
        const qsizetype place = shown.indexOf(&d->columns[left]) + columns;
        SetLeftCol(shown[std::clamp<qsizetype>(place, 0, shown.size() - 1)]->ColIndex());
    }
}

const QList<QVariant>& GridControl::SelBookmarks() const {
    return d->marks.Bookmarks();
}

void GridControl::SetSelBookmarks(const QList<QVariant>& bookmarks) {
    d->marks.Set(bookmarks);
}

// Columns.

int GridControl::ColumnCount() const {
    return d->columns.Count();
}

GridColumn& GridControl::Columns(int index) const {
    return d->columns[index];
}

GridColumn* GridControl::FindColumn(const QString& key) const {
    return d->columns.Find(key);
}

QList<GridColumn*> GridControl::ColumnsInOrder() const {
    return d->columns.InOrder();
}

GridColumn& GridControl::AddColumn(const QString& dataField, const QString& caption) {
    return d->columns.Add(dataField, caption);
}

void GridControl::RemoveColumn(int index) {
    d->columns.Remove(d->columns[index]);
}

int GridControl::Col() const {
    return d->cursor.Column() ? d->cursor.Column()->ColIndex() : -1;
}

// Hidden columns, those the cursor skips and the columns without a field that stand in an empty
// grid are refused. The line stays the same.
bool GridControl::SetCol(int index) {
    if (index < 0 || index >= ColumnCount() || !HasDataColumns())
        return false;
    GridColumn& column = d->columns[index];
    return column.Visible() && column.AllowFocus() && d->cursor.MoveTo(d->cursor.Line(), column);
}

// A column 100 pixels wide with 40 scrolled out has its centre at 9 and is taken. With 60 scrolled
// out the centre is negative, and the next column is tried.
int GridControl::LeftCol() const {
    for (const GridColumn* column : d->columns.OnScreen()) {
        // A column counts as visible when more than half of it is.
        const QRect cell = d->view.ColumnRect(*column);
        if (!cell.isEmpty() && cell.center().x() >= 0)
            return column->ColIndex();
    }
    return -1;
}

// The index is the header's logical section number, so the position is right even after columns
// were moved.
void GridControl::SetLeftCol(int index) {
    if (index >= 0 && index < ColumnCount())
        d->view.horizontalScrollBar()->setValue(d->view.horizontalHeader()->sectionPosition(index));
}

// Editing.

GridControl::AddState GridControl::GetAddState() const {
    // A new row is tested first, so it is reported as pending even if the cursor also counts as
    // being on the empty line.
    return d->row.IsNew() ? NewRowPending : d->cursor.OnEmptyLine() ? OnEmptyLine : NotAdding;
}

bool GridControl::HasPendingEdit() const {
    return EditActive() || GetAddState() != NotAdding || d->row.IsPending();
}

bool GridControl::EditActive() const {
    return d->cell.IsOpen();
}

bool GridControl::SetEditActive(bool open) {
    if (!open)
        return d->cell.Close();
    if (!d->cursor.Column() || !d->cell.Open(*d->cursor.Column()))
        return false;
    d->cell.TakeFocus();
    return true;
}

QString GridControl::EditText() const {
    return d->cell.IsOpen() ? d->cell.Text() : QString();
}

void GridControl::SetEditText(const QString& text) {
    if (d->cell.IsOpen())
        d->cell.SetText(text);
}

int GridControl::SelStart() const {
    return d->cell.Box() ? d->cell.Box()->SelStart() : 0;
}

int GridControl::SelLength() const {
    return d->cell.Box() ? d->cell.Box()->SelLength() : 0;
}

void GridControl::SetSelection(int start, int length) {
    if (d->cell.Box())
        d->cell.Box()->Select(start, length);
}

bool GridControl::RowIsChanged() const {
    return d->row.IsChanged();
}

void GridControl::DiscardRow() {
    d->row.Discard();
}

bool GridControl::Update() {
    return d->row.Leave();
}

bool GridControl::DeleteRow() {
    return d->row.DeleteCurrent();
}

bool GridControl::RefetchRow() {
    return d->row.ReadAnew();
}

bool GridControl::StartRow() {
    const bool started = d->row.Begin();
    d->cell.KeepRow();
    return started;
}

bool GridControl::GoToNewLine() {
    const int line = d->model.EmptyLine();
    return line >= 0 && d->cursor.Column() && d->cursor.MoveTo(line, *d->cursor.Column());
}

QString GridControl::ErrorText() const {
    return d->errorText;
}

bool GridControl::AllowAddNew() const {
    return d->settings.allowAddNew;
}

void GridControl::SetAllowAddNew(bool allow) {
    if (allow == AllowAddNew() || (!allow && GetAddState() != NotAdding && !d->row.Leave()))
        return;
    // Must be read before the setting changes, because `Recount` may take away the line that the
    // cursor is on.
    const bool lineGoes = d->cursor.OnEmptyLine();
    d->settings.allowAddNew = allow;
    d->model.Recount();
    if (lineGoes) {
        // The cursor's line no longer exists, so the recordset goes to its last row and the cursor
        // is brought there.
        DataSource()->MoveLast();
        d->cursor.Follow();
    }
}

bool GridControl::AllowUpdate() const {
    return d->settings.allowUpdate;
}

void GridControl::SetAllowUpdate(bool allow) {
    d->settings.allowUpdate = allow;
}

bool GridControl::AllowDelete() const {
    return d->settings.allowDelete;
}

void GridControl::SetAllowDelete(bool allow) {
    d->settings.allowDelete = allow;
}

bool GridControl::AllowColMove() const {
    return d->settings.allowColMove;
}

void GridControl::SetAllowColMove(bool allow) {
    d->settings.allowColMove = allow;
}

bool GridControl::AllowRowSizing() const {
    return d->settings.allowRowSizing;
}

void GridControl::SetAllowRowSizing(bool allow) {
    d->settings.allowRowSizing = allow;
}

HoldEvents::HoldEvents(GridControl& grid) : m_grid(&grid) {
    grid.d->cursor.Hold();
}

// `m_grid` is null if the grid was destroyed meanwhile. `Release` has to come before `Tell`, or
// the event would still be held back.
HoldEvents::~HoldEvents() {
    if (!m_grid)
        return;
    m_grid->d->cursor.Release();
    m_grid->d->cursor.Tell();
}

// Stops at the first refusal. If the second of three grids refuses, the first stays saved and the
// third is not asked.
bool CommitGrids(QWidget& window) {
    for (GridControl* grid : window.findChildren<GridControl*>()) {
        // `findChildren` also finds grids in windows that this one owns.
        if (grid->window() == &window && !grid->Update())
            return false;
    }
    return true;
}
