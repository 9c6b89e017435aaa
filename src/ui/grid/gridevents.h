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

/// The events of a grid. The window that uses a grid, called its host, overrides those that it
/// needs. They are called directly and in this order, and setting `cancel` takes effect at once.
/// Several grids can share one object.
///
/// Handlers may do anything: move to other rows, save, close the grid, its recordset or its window.
/// If a handler throws, the error is shown to the user and the event counts as cancelled.
class GridEvents {
public:
    virtual ~GridEvents() = default;

    /// Called once, before the first other event.
    virtual void AfterInit(GridControl&) {}

    // These are called when the user edits a cell, but not when code sets a value.

    /// Called before a cell is opened, whether by typing, F2, a check box or a list.
    virtual void BeforeColEdit(GridColumn&, QChar /*key*/, bool& /*cancel*/) {}
    virtual void ColEdit(GridColumn&) {}
    /// Called at the first change on the empty line, by the user or by code.
    virtual void NewRow(GridControl&) {}
    /// Called after each keystroke or paste. The handler may change the text and the caret.
    virtual void Change(GridColumn&) {}
    virtual void ComboSelect(GridColumn&) {}
    /// Called before the cell is closed with a changed text. If cancelled, it stays open with that
    /// text.
    virtual void BeforeColUpdate(GridColumn&, const QVariant& /*oldValue*/, bool& /*cancel*/) {}
    virtual void AfterColUpdate(GridColumn&) {}
    /// Called when the cell was closed, also by Esc.
    virtual void AfterColEdit(GridColumn&) {}

    // These are called when a row is saved or left.

    virtual void BeforeUpdate(GridControl&, bool& /*cancel*/) {}
    /// Called inside the transaction, before the row is written. The row has just been read again.
    /// An exception prevents the write and is passed to `Error`.
    virtual void BeforeWriteRow(GridControl&) {}
    /// Called inside the transaction after the row was written, when its key is known. Write here
    /// what belongs to the record, but show nothing. An exception undoes the write and is passed to
    /// `Error`.
    virtual void WriteRow(GridControl&, bool& /*cancel*/) {}
    virtual void AfterUpdate(GridControl&) {}
    /// Called when something could not be saved. Set `shown` if the handler has informed the user.
    /// Cell and row stay in edit in any case.
    virtual void Error(GridControl&, const DbError&, bool& /*shown*/) {}
    /// Called when rows were painted empty since the file can't be read. It may be damaged.
    virtual void Unreadable(GridControl&, const DbError&) {}
    /// Called before the user moves to another row. If cancelled, he stays. Save what belongs to
    /// the row here.
    virtual void BeforeRowChange(GridControl&, bool& /*cancel*/) {}
    /// Called after every move. `lastRow` is a bookmark or Null; `lastColumn` is -1 when there was
    /// none.
    virtual void RowColChange(GridControl&, const QVariant& /*lastRow*/, int /*lastColumn*/) {}
    /// Called only for the Delete key while rows are marked.
    virtual void BeforeDelete(GridControl&, bool& /*cancel*/) {}
    virtual void AfterDelete(GridControl&) {}

    // Mouse and keyboard. Points are in twips of the grid.

    virtual void ButtonClick(GridColumn&) {}
    virtual void HeadClick(GridColumn&) {}
    virtual void MouseDown(GridControl&, Qt::MouseButton, QPoint) {}
    virtual void MouseUp(GridControl&, Qt::MouseButton, QPoint) {}
    virtual void MouseMove(GridControl&, QPoint) {}
    /// Called when the current row was double-clicked or Enter was pressed on it.
    virtual void DblClick(GridControl&) {}
    /// If the handler accepts the event, the grid ignores the key.
    virtual void KeyDown(GridControl&, QKeyEvent&) {}
    virtual void Scroll(GridControl&) {}
    virtual void ColResize(GridColumn&, bool& /*cancel*/) {}
    virtual void RowResize(GridControl&, bool& /*cancel*/) {}
    /// Called before the column is moved. Code that needs the new order must use `PostMsg`.
    virtual void ColMove(GridColumn&, int /*order*/, bool& /*cancel*/) {}
    virtual void GroupColMove(GridControl&) {}
    virtual void SelChange(GridControl&) {}
    virtual void GotFocus(GridControl&) {}
    virtual void LostFocus(GridControl&) {}
    virtual void PostEvent(GridControl&, int /*message*/) {}

    // Called only for rows and cells that are being painted. Handlers may read values but not move
    // to other rows.

    virtual void FetchRowStyle(GridControl&, const QVariant& /*bookmark*/, GridStyle&) {}
    virtual void FetchCellStyle(GridColumn&, const QVariant& /*bookmark*/, GridStyle&) {}
    virtual void FormatText(GridColumn&, QString& /*text*/, const QVariant& /*bookmark*/,
                            bool /*onPaper*/) {}
    /// Changes the tool tip of a cell. `text` is the text of the cell, or of a heading or footer if
    /// it is cut off. An empty text shows no tip. `screenRow` is -1 outside the rows.
    virtual void FetchCellTips(GridColumn&, int /*screenRow*/, QString& /*text*/,
                               bool /*fullyShown*/) {}

    // Lists in cells.

    /// Called before the list of a column is shown or searched, so that it is loaded only when
    /// needed. The list must contain the texts that are equal to `text`, or begin with it if
    /// `beginning` is set. An empty text stands for all.
    virtual void ListWanted(GridColumn&, const QString& /*text*/, bool /*beginning*/) {}

    // These belong to a `GridDropDown` and are called for the host of the grid inside it.

    virtual void ListShown(GridDropDown&) {}
    /// Called when the open cell has its new value but before the cell is stored. Fill other cells
    /// here.
    virtual void RowChosen(GridDropDown&, GridColumn& /*cell*/) {}
};
