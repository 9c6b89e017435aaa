#pragma once

#include "commands/commandtable.h"

/// Returns all commands that menus and toolbars can run.
QList<Command> BuiltInCommands();
