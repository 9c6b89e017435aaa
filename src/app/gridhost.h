#pragma once

#include "grid/gridhost.h"

/// Gives the toolbars of tables the commands of the menus.
class ProgramGridHost : public GridHost {
public:
    bool CanRunCommand(const QString& name) const override;
    void RunCommand(const QString& name, const QString& parameter, MyGrid& grid) override;
};
