#pragma once

#include "db/records/rowsave.h"
#include "grid/editing/checkedlist.h"
#include "grid/editing/lookups.h"
#include "grid/editing/rowdefaults.h"
#include "ui/grid/gridevents.h"

/// Handles the events of a grid whose rows are edited in place: decides which cells may be opened
/// and what they accept, and forwards the writing of a row to `RowSave`.
class RowEditHandler : public GridEvents {
public:
    RowEditHandler();

    void BeforeColEdit(GridColumn& column, QChar key, bool& cancel) override;
    void ListWanted(GridColumn& column, const QString& text, bool beginning) override;
    void Change(GridColumn& column) override;
    void BeforeColUpdate(GridColumn& column, const QVariant& oldValue, bool& cancel) override;
    void AfterColUpdate(GridColumn& column) override;
    void AfterColEdit(GridColumn& column) override;
    void ButtonClick(GridColumn& column) override;
    void KeyDown(GridControl& grid, QKeyEvent& event) override;
    void RowColChange(GridControl& grid, const QVariant& lastRow, int lastColumn) override;
    void NewRow(GridControl& grid) override;
    void BeforeUpdate(GridControl& grid, bool& cancel) override;
    void BeforeWriteRow(GridControl& grid) override;
    void WriteRow(GridControl& grid, bool& cancel) override;
    void AfterUpdate(GridControl& grid) override;
    void Error(GridControl& grid, const DbError& error, bool& shown) override;
    void BeforeDelete(GridControl& grid, bool& cancel) override;

protected:
    virtual const RecordView& ViewOf(const GridControl& grid) const = 0;
    /// Returns what the grid's rows are saved to. A sub-table adds its link to the record above.
    virtual SaveTarget SaveTargetOf(const GridControl& grid) const;
    /// Called after a row is saved. `othersChanged` is true when triggers have run, so that rows on
    /// screen may be out of date.
    virtual void RowWritten(GridControl& grid, bool othersChanged) = 0;
    /// Returns false when the user's "Edit" button is switched off: only a new row takes input
    /// then.
    virtual bool IsEditButtonOn() const { return true; }

    /// Called when a typed value was added to a list that is stored in the table's settings.
    virtual void ListsChanged() {}
    /// Call this once the columns are set up. `settings` must live as long as the grid is open.
    void SetUpLookups(GridControl& grid, const TableSettings& settings);

private:
    /// Shows a notice when the answer is no.
    bool MayEdit(const GridColumn& column);
    /// Like `MayEdit`, for a value that a cell's button puts in. Closes the open cell.
    bool MayFill(GridColumn& column);
    void OpenLink(GridColumn& column);
    void SaveAtOnce(GridControl& grid);

    const TableSettings* m_settings = nullptr;
    RowDefaults m_defaults;
    Lookups m_lookups;
    CheckedList m_checkedList;
    /// The column whose button shows that the current cell's link could not be opened.
    QPointer<GridColumn> m_brokenLink;
    /// Made anew for each attempt to write a row.
    std::optional<RowSave> m_save;
    FollowUp m_followUp;
    /// True while a tick is saved, which does not wait for the row's required fields.
    bool m_savingTick = false;
};
