#pragma once

#include "commands/commandtable.h"

/// All that menus and toolbars can name.
QList<Command> BuiltInCommands();
