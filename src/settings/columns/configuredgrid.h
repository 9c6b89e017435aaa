#pragma once

#include "db/settings/columnsettings.h"

#include <QPointer>

class GridControl;
class MyGrid;

/// The grid whose columns a dialog edits. The dialog is modeless, so the grid may be closed or show
/// another table at any time; its settings can then still be loaded and stored.
class ConfiguredGrid {
public:
    /// `grid` is the main grid of `owner` or one of its sub-tables, and shows its table's columns.
    ConfiguredGrid(MyGrid& owner, GridControl& grid);

    const ColumnsPlace& Place() const { return m_place; }
    const QString& Caption() const { return m_caption; }

    /// Stores what the signed-in user has changed in the grid itself, so that loading finds it.
    void SaveLiveLayout();
    /// Shows the grid by the signed-in user's stored settings, and the right panel as it is stored
    /// for `panelUserId`. Throws when they can't be read.
    void Refresh(int panelUserId);

    /// Returns false for a sub-table, which has neither rules nor a right panel of its own.
    bool IsMainGrid() const;

private:
    bool IsShown() const;
    void ReadColumns();

    QPointer<MyGrid> m_owner;
    QPointer<GridControl> m_grid;
    ColumnsPlace m_place;
    QString m_caption;
};
