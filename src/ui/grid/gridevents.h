#pragma once

#include "data/dberror.h"
#include "ui/grid/gridstyle.h"

#include <QPoint>
#include <QString>
#include <QVariant>

class GridColumn;
class GridControl;
class GridDropDown;
class QKeyEvent;

/// What a grid tells and asks its host, at once and in this order. `cancel` holds at once. A host
/// answers what it needs; several grids may share one.
///
/// Handlers may do anything: move, write, close the grid, its recordset or its window. A handler
/// that raises an error counts as cancelled, and the error is told.
class GridEvents {
public:
    virtual ~GridEvents() = default;

    /// Once, before the first other event.
    virtual void AfterInit(GridControl&) {}

    // A cell is edited. Values that code writes raise none of these.

    /// Every way into a cell: typing, F2, check box, combo, drop-down.
    virtual void BeforeColEdit(GridColumn&, QChar /*key*/, bool& /*cancel*/) {}
    virtual void ColEdit(GridColumn&) {}
    /// The first change on the empty line, by user or code.
    virtual void NewRow(GridControl&) {}
    /// Each keystroke or paste; text and caret may be rewritten.
    virtual void Change(GridColumn&) {}
    virtual void ComboSelect(GridColumn&) {}
    /// The cell is to close with another text. Cancelled, it stays open with its text.
    virtual void BeforeColUpdate(GridColumn&, const QVariant& /*oldValue*/, bool& /*cancel*/) {}
    virtual void AfterColUpdate(GridColumn&) {}
    /// The cell is closed, also by Esc.
    virtual void AfterColEdit(GridColumn&) {}

    // A row is written.

    virtual void BeforeUpdate(GridControl&, bool& /*cancel*/) {}
    /// Called inside the transaction, before the write and with the row read anew. An error thrown
    /// here stops the write and comes back as `Error`.
    virtual void BeforeWriteRow(GridControl&) {}
    /// Inside the transaction of the write, the key known: what belongs to the record is written
    /// here, and nothing shown. An error raised here undoes the write and comes back as `Error`.
    virtual void WriteRow(GridControl&, bool& /*cancel*/) {}
    virtual void AfterUpdate(GridControl&) {}
    /// Something was not written. `shown`: set when the host has told the user; cell and row stay
    /// in edit either way.
    virtual void Error(GridControl&, const DbError&, bool& /*shown*/) {}
    /// Rows were drawn empty because the file can't be read: it may be damaged.
    virtual void Unreadable(GridControl&, const DbError&) {}
    /// The user goes to another row. Cancelled, nothing moves: what hangs on this one comes first.
    virtual void BeforeRowChange(GridControl&, bool& /*cancel*/) {}
    /// After every move. `lastRow` is a bookmark or Null, `lastColumn` -1 when there was none.
    virtual void RowColChange(GridControl&, const QVariant& /*lastRow*/, int /*lastColumn*/) {}
    /// Only for the Delete key with rows marked.
    virtual void BeforeDelete(GridControl&, bool& /*cancel*/) {}
    virtual void AfterDelete(GridControl&) {}

    // Mouse and keys; points in twips of the grid.

    virtual void ButtonClick(GridColumn&) {}
    virtual void HeadClick(GridColumn&) {}
    virtual void MouseDown(GridControl&, Qt::MouseButton, QPoint) {}
    virtual void MouseUp(GridControl&, Qt::MouseButton, QPoint) {}
    virtual void MouseMove(GridControl&, QPoint) {}
    /// The current row was double-clicked, or Enter was pressed on it.
    virtual void DblClick(GridControl&) {}
    /// Accepting the key swallows it.
    virtual void KeyDown(GridControl&, QKeyEvent&) {}
    virtual void Scroll(GridControl&) {}
    virtual void ColResize(GridColumn&, bool& /*cancel*/) {}
    virtual void RowResize(GridControl&, bool& /*cancel*/) {}
    /// Before the move is done: what depends on the new order waits for a posted message.
    virtual void ColMove(GridColumn&, int /*order*/, bool& /*cancel*/) {}
    virtual void GroupColMove(GridControl&) {}
    virtual void SelChange(GridControl&) {}
    virtual void GotFocus(GridControl&) {}
    virtual void LostFocus(GridControl&) {}
    virtual void PostEvent(GridControl&, int /*message*/) {}

    // Looks: asked for drawn rows and cells only, which may be read but not moved.

    virtual void FetchRowStyle(GridControl&, const QVariant& /*bookmark*/, GridStyle&) {}
    virtual void FetchCellStyle(GridColumn&, const QVariant& /*bookmark*/, GridStyle&) {}
    virtual void FormatText(GridColumn&, QString& /*text*/, const QVariant& /*bookmark*/,
                            bool /*onPaper*/) {}
    /// `text` is what the cell shows, of a heading or footer only what is cut; emptied, there is no
    /// tip. `screenRow` is -1 outside the rows.
    virtual void FetchCellTips(GridColumn&, int /*screenRow*/, QString& /*text*/,
                               bool /*fullyShown*/) {}

    // Lists to choose from.

    /// The list of a column is going to be shown or searched: the host reads it here, and not
    /// before. Only texts that are `text`, or that begin so, are asked for; empty: all.
    virtual void ListWanted(GridColumn&, const QString& /*text*/, bool /*beginning*/) {}

    // The list of many columns, told to the host of its inner grid.

    virtual void ListShown(GridDropDown&) {}
    /// The value stands in the open cell, which is written right after: other cells are filled
    /// here.
    virtual void RowChosen(GridDropDown&, GridColumn& /*cell*/) {}
};
