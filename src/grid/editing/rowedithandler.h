#pragma once

#include "db/records/recordchange.h"
#include "db/records/triggers.h"
#include "grid/editing/checkedlist.h"
#include "grid/editing/lookups.h"
#include "ui/grid/gridevents.h"

/// Answers a grid whose rows are edited in place: which cells may be opened, what they take, and
/// what is written with a row. Everything that belongs to one save happens in its transaction.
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
    void NewRow(GridControl& grid) override;
    void BeforeUpdate(GridControl& grid, bool& cancel) override;
    void WriteRow(GridControl& grid, bool& cancel) override;
    void AfterUpdate(GridControl& grid) override;
    void Error(GridControl& grid, const DbError& error, bool& shown) override;
    void BeforeDelete(GridControl& grid, bool& cancel) override;

protected:
    virtual const RecordView& ViewOf(const GridControl& grid) const = 0;
    /// `othersChanged`: triggers ran, so rows on screen may be old.
    virtual void RowWritten(GridControl& grid, bool othersChanged) = 0;

    /// What was typed was added to a list that is a setting of the table.
    virtual void ListsChanged() {}
    /// Once the columns are set up. The settings live as long as the grid is open.
    void SetUpLookups(GridControl& grid, const TableSettings& settings);

private:
    /// Tells when not.
    bool MayEdit(const GridColumn& column);
    void SaveAtOnce(GridControl& grid);

    const TableSettings* m_settings = nullptr;
    Lookups m_lookups;
    CheckedList m_checkedList;
    bool m_listsChanged = false;
    RecordChange m_change;
    TriggerRun m_triggers;
    /// Ticks are saved at once, whatever else the row still lacks.
    bool m_savingTick = false;
};
