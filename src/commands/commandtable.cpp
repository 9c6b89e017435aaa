#include "commands/commandtable.h"

#include <algorithm>

namespace {

QList<Command> commands;

const Command* FindCommand(const QString& name) {
    const auto found = std::ranges::find_if(commands, [&](const Command& command) {
        return command.run && command.name.compare(name, Qt::CaseInsensitive) == 0;
    });
    return found == commands.end() ? nullptr : &*found;
}

}  // namespace

void InstallCommands(const QList<Command>& installed) {
    commands = installed;
}

bool CanRunCommand(const QString& name) {
    return FindCommand(name);
}

void RunCommand(const QString& name, const CommandCall& call) {
    if (const Command* command = FindCommand(name))
        command->run(call);
}
