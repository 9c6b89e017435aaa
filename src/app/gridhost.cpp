#include "app/gridhost.h"

#include "commands/commandtable.h"

bool ProgramGridHost::CanRunCommand(const QString& name) const {
    return ::CanRunCommand(name);
}

void ProgramGridHost::RunCommand(const QString& name, const QString& parameter) {
    ::RunCommand(name, {.parameter = parameter});
}
