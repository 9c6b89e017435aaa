#pragma once

#include "db/recordview.h"
#include "grid/opentable.h"
#include "grid/subtables/parentrecord.h"

#include <QWidget>

#include <memory>

class GridControl;
class TabStrip;

/// The tables whose records belong to the current record, a tab each. Only the one that is looked
/// at is read.
class SubTablesPane : public QWidget {
    Q_OBJECT

public:
    SubTablesPane(const OpenTable& table, GridControl& rows, QWidget* parent = nullptr);
    ~SubTablesPane() override;

    /// As they are stored; see `SubTableDefinition`. Empty: the table has none.
    QString Definitions() const;
    /// Closes what is open; the next `ShowRecord` makes the tabs.
    void SetDefinitions(const QString& definitions);
    /// Some of them can be shown.
    bool HasTables() const;

    /// The rows of the current record on the selected tab; the other tabs are read when they are
    /// chosen.
    void ShowRecord();
    /// Gives columns to the tabs that nobody has looked at yet, by reading their rows once.
    void SetUpAllColumns();
    /// Reads the rows of the selected tab again and keeps the place in them.
    void Requery();
    /// Writes what is typed. False: it was refused, and the user is taken there.
    bool Commit();
    bool HasPendingEdit() const;
    /// Stores the layout of those whose tables match, and takes all of them down.
    void Close(const QString& pattern);

    TabStrip& Tabs() const;
    void Select(const QString& table);
    /// In the order of the tabs. Their rows are those of the current record, or none while nobody
    /// has looked at the tab; their tags tell what they show.
    QList<GridControl*> Grids() const;
    /// Of the selected tab; nothing when there is none.
    GridControl* Current() const;
    GridControl* Find(const QString& table) const;
    /// The selected one first. One that was never shown counts by the fields of its table.
    GridControl* FindByField(const QString& field) const;
    /// Without the count behind it; empty for a grid that isn't one of them.
    QString CaptionOf(const GridControl& grid) const;
    /// See `GetTotalsLine`; with the totals that are set for the sub-table.
    QString TotalsLine(GridControl& grid, const QString& gridSql = {}) const;
    /// Sorts one of them and remembers it.
    void Sort(GridControl& grid, const QString& gridSort);
    /// See `TableRows`.
    void ApplyAddedLevels();
    QList<RecordView*> Views() const;
    /// Returns the record that a new row of the grid would belong to, or nothing for a grid that is
    /// not a one-to-many sub-table.
    std::optional<ParentRecord> ParentOf(const GridControl& grid) const;

Q_SIGNALS:
    /// Triggers of a row below ran, so the records above may be old.
    void RecordsChanged();
    /// The user asks for the `GridWindow` with this key on one of the grids.
    void WindowWanted(const QString& key, GridControl& grid);
    /// Passes on the `customContextMenuRequested` of a sub-table's grid.
    void MenuWanted(GridControl& grid, QPoint point);

private:
    struct Private;
    std::unique_ptr<Private> d;
};
