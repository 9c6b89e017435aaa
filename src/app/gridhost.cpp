#include "app/gridhost.h"

#include "commands/commandtable.h"

bool ProgramGridHost::CanRunCommand(const QString& name) const {
    return ::CanRunCommand(name);
}

void ProgramGridHost::RunCommand(const QString& name, const QString& parameter, MyGrid& grid) {
    ::RunCommand(name, {.parameter = parameter, .grid = &grid});
}
