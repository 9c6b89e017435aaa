/*
 * Holds the commands in one list that `InstallCommands` replaces whole, and looks names up in it
 * for each query and call. An entry without a function marks a withheld command, which is thus
 * told apart from an unknown name.
 */
#include "commands/commandtable.h"

#include "db/cdb.h"
#include "util/messages.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QList<Command> commands;

// The pointer leads into `commands` and is valid until the list is next replaced.
const Command* FindCommand(const QString& name) {
    const auto found = std::ranges::find_if(commands, [&](const Command& command) {
        return command.name.compare(name, Qt::CaseInsensitive) == 0;
    });
    return found == commands.end() ? nullptr : &*found;
}

}  // namespace

bool IsUsable(UsableBy usableBy, const QString& role) {
    switch (usableBy) {
        case UsableBy::Administrators:
            return role == CDb::administratorRole;
        case UsableBy::AllButGuests:
            return role != CDb::guestRole;
        default:
            return true;
    }
}

void InstallCommands(const QList<Command>& installed) {
    commands = installed;
}

bool CanRunCommand(const QString& name) {
    const Command* command = FindCommand(name);
    return command && command->run;
}

bool IsCommandWithheld(const QString& name) {
    const Command* command = FindCommand(name);
    return command && !command->run;
}

// An unknown name counts as allowed, since there is no rule to forbid it.
bool MayRunCommand(const QString& name) {
    const Command* command = FindCommand(name);
    return !command || IsUsable(command->usableBy, CDb::Instance().UserRole());
}

void RunCommand(const QString& name, const CommandCall& call) {
    // Unknown and withheld names end here, so the refusal below appears just for commands that
    // could otherwise run.
    if (!CanRunCommand(name))
        return;
    if (MayRunCommand(name))
        FindCommand(name)->run(call);
    else
        Messages::Installed().ShowMessage(u"У вас нет прав на выполнение этой команды."_s,
                                          Messages::Icon::Warning);
}
