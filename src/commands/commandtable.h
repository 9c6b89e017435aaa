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

enum class UsableBy { Everyone, AllButGuests, Administrators };
bool IsUsable(UsableBy usableBy, const QString& role);

/// What users can put on menus and toolbars, by its name.
struct Command {
    QString name;
    /// Nothing: still to come. Menus leave such commands out, and keep them in their stored texts.
    std::function<void(const CommandCall& call)> run = {};
    /// Holds whatever a stored menu or toolbar says, since those are copied from user to user.
    UsableBy usableBy = UsableBy::Everyone;
};

/// The program hands its commands in when it starts, tests hand in theirs.
void InstallCommands(const QList<Command>& commands);

// Letter case does not count in the names.

bool CanRunCommand(const QString& name);
/// Returns whether the name is that of a built-in command which this program does not offer.
bool IsCommandWithheld(const QString& name);
/// Returns whether the signed-in user's role allows the command.
bool MayRunCommand(const QString& name);
/// Does nothing for an unknown name, and shows a refusal when the user's role forbids the command.
void RunCommand(const QString& name, const CommandCall& call = {});
