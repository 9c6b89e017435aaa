#pragma once

#include "util/service.h"

#include <QList>
#include <QString>

class MyGrid;

/// A tab of the main window.
struct TabGrid {
    MyGrid* grid;
    QString caption;
};

/// Gives a table the commands of the menus and the main tabs, which lie in higher libraries. The
/// default has neither.
class GridHost : public Service<GridHost> {
public:
    static GridHost& Default();

    virtual bool CanRunCommand(const QString& name) const = 0;
    /// Runs the command for a button on the toolbar of `grid`.
    virtual void RunCommand(const QString& name, const QString& parameter, MyGrid& grid) = 0;

    /// Returns the tabs that the user can select. The grid of one he has not looked at is closed.
    virtual QList<TabGrid> TabGrids() const = 0;
    /// Selects the tab of this grid. Returns false when a row that can't be saved prevents it.
    virtual bool SelectTab(const MyGrid& grid) = 0;
};
