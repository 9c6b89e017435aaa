#pragma once

#include "grid/gridhost.h"

/// Gives tables the commands of the menus and the tabs of the main window.
class ProgramGridHost : public GridHost {
public:
    bool CanRunCommand(const QString& name) const override;
    void RunCommand(const QString& name, const QString& parameter, MyGrid& grid) override;
    QList<TabGrid> TabGrids() const override;
    bool SelectTab(const MyGrid& grid) override;
};
