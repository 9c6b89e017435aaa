#pragma once

#include "db/recordview.h"
#include "grid/table/subtables/parentrecord.h"

#include <QWidget>

#include <memory>

class GridControl;
class TableGrid;
class TabStrip;

/// The sub-tables of the current record, one tab each. Only the visible one is read.
class SubTablesPane : public QWidget {
    Q_OBJECT

public:
    explicit SubTablesPane(const TableGrid& above, QWidget* parent = nullptr);
    ~SubTablesPane() override;

    /// Returns the definitions in their stored form (see `SubTableDefinition`), or an empty text.
    QString Definitions() const;
    /// Closes what is open; the next `ShowRecord` makes the tabs.
    void SetDefinitions(const QString& definitions);
    /// Returns whether any of the sub-tables can be shown.
    bool HasTables() const;

    /// Shows the current record's rows on the selected tab. The other tabs are read when they are
    /// selected.
    void ShowRecord();
    /// Gives columns to the tabs that nobody has looked at yet, by reading their rows once.
    void SetUpAllColumns();
    /// Reads the rows of the selected tab again and keeps the place in them.
    void Requery();
    /// See `MyGrid`.
    void RebuildToolbars();
    /// Saves the row being edited. Returns false, and shows that row, when it is refused.
    bool Commit();
    bool HasPendingEdit() const;
    /// Removes all pages, first saving the layouts of those whose tables match the pattern.
    void Close(const QString& pattern);

    TabStrip& Tabs() const;
    void Select(const QString& table);
    /// Returns the grids in the order of the tabs. A grid has no rows until its tab is shown for
    /// the current record.
    QList<GridControl*> Grids() const;
    /// Returns the grid of the selected tab, or null.
    GridControl* Current() const;
    GridControl* Find(const QString& table) const;
    /// Returns the tab's caption without its count, or an empty text for a grid that is not a
    /// sub-table.
    QString CaptionOf(const GridControl& grid) const;
    /// Returns `GetTotalsLine` for the totals that are set for the sub-table.
    QString TotalsLine(GridControl& grid, const QString& gridSql = {}) const;
    /// Sorts a sub-table and remembers the sort.
    void Sort(GridControl& grid, const QString& gridSort);
    /// See `TableGrid`.
    void ApplyAddedLevels();
    QList<RecordView*> Views() const;
    /// Returns the record that a new row of the grid would belong to, or nothing for a grid that is
    /// not a one-to-many sub-table.
    std::optional<ParentRecord> ParentOf(const GridControl& grid) const;

Q_SIGNALS:
    /// Triggers ran for a row of a sub-table, so the main records may be out of date.
    void RecordsChanged();
    /// The user asks for the `GridWindow` with this key on one of the grids.
    void WindowWanted(const QString& key, GridControl& grid);
    /// Passes on the `customContextMenuRequested` of a sub-table's grid.
    void MenuWanted(GridControl& grid, QPoint point);

private:
    struct Private;
    std::unique_ptr<Private> d;
};
