#pragma once

#include "util/service.h"

#include <QString>

class MyGrid;

/// Lets a toolbar run the commands of the menus, which lie in a higher library. The default knows
/// no command.
class GridHost : public Service<GridHost> {
public:
    static GridHost& Default();

    virtual bool CanRunCommand(const QString& name) const = 0;
    /// Runs the command for a button on the toolbar of `grid`.
    virtual void RunCommand(const QString& name, const QString& parameter, MyGrid& grid) = 0;
};
