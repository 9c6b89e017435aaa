#pragma once

#include <QList>
#include <QString>

#include <functional>

class MyGrid;

/// The arguments that a menu item or a toolbar button passes to its command.
struct CommandCall {
    QString parameter = {};
    /// The caption of the menu item, without "&".
    QString caption = {};
    /// The grid whose toolbar button was pressed; null for an item of the main menu.
    MyGrid* grid = nullptr;
};

enum class UsableBy { Everyone, AllButGuests, Administrators };
bool IsUsable(UsableBy usableBy, const QString& role);

/// A named command that users can put on menus and toolbars.
struct Command {
    QString name;
    /// Null for a command that the program does not offer. Menus hide its items but keep them in
    /// their stored texts.
    std::function<void(const CommandCall& call)> run = {};
    /// Holds whatever a stored menu or toolbar says, since those are copied from user to user.
    UsableBy usableBy = UsableBy::Everyone;
};

/// Replaces the table of commands. The program calls it when it starts.
void InstallCommands(const QList<Command>& commands);

// Command names are not case-sensitive.

bool CanRunCommand(const QString& name);
/// Returns whether the name is that of a built-in command which this program does not offer.
bool IsCommandWithheld(const QString& name);
/// Returns whether the signed-in user's role allows the command.
bool MayRunCommand(const QString& name);
/// Does nothing for an unknown name, and shows a refusal when the user's role forbids the command.
void RunCommand(const QString& name, const CommandCall& call = {});
