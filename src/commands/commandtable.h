#pragma once

#include <QList>
#include <QString>

#include <functional>

class MyGrid;

/// What a menu item or a toolbar button hands to its command.
struct CommandCall {
    QString parameter = {};
    /// Of the menu item, without "&".
    QString caption = {};
    /// The grid whose toolbar button was pressed; null for an item of the main menu.
    MyGrid* grid = nullptr;
};

/// What users can put on menus and toolbars, by its name.
struct Command {
    QString name;
    /// Nothing: still to come. Menus leave such commands out, and keep them in their stored texts.
    std::function<void(const CommandCall& call)> run = {};
};

/// The program hands its commands in when it starts, tests hand in theirs.
void InstallCommands(const QList<Command>& commands);

// Letter case does not count in the names.

bool CanRunCommand(const QString& name);
/// An unknown one does nothing.
void RunCommand(const QString& name, const CommandCall& call = {});
