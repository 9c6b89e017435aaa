#pragma once

#include <QString>

class MyGrid;

/// What grids ask of the rooms above them. The program installs its own when it starts, tests
/// install theirs; until then there is nothing above.
class GridHost {
public:
    GridHost() = default;
    virtual ~GridHost();
    Q_DISABLE_COPY_MOVE(GridHost)

    static GridHost& Installed();
    /// Nothing installs the empty one again. Gives back the one that was installed.
    static GridHost* Install(GridHost* host);

    /// The commands that users put on menus and toolbars, by name.
    virtual bool CanRunCommand(const QString& name) const;
    virtual void RunCommand(const QString& name, const QString& parameter);

    /// The window behind a toolbar button that a room above the grid owns ("Find", "TableProp").
    /// A button without one is left out.
    virtual bool HasWindow(const QString& toolbarKey) const;
    /// "Find" searches the grid that has the focus, be it a sub-table.
    virtual void OpenWindow(const QString& toolbarKey, MyGrid& grid);
};
