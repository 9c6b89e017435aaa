#pragma once

#include <QString>
#include <QToolBar>

#include <vector>

/// One button of a toolbar as users store it.
struct ToolbarButtonRecord {
    QString key;
    QString caption = {};
    QString toolTipText = {};
    QString image = {};  ///< a key of `GetIcon`, or a file
    bool visible = true;
    bool enabled = true;
    QString command = {};
    QString parameter = {};
    QString hotKey = {};  ///< "Ctrl+Shift+D"

    /// Its fields are divided by "|".
    static ToolbarButtonRecord FromText(const QString& text);
    QString ToText() const;
};
using ToolbarText = std::vector<ToolbarButtonRecord>;

/// Divided by "~", in older texts by line ends.
ToolbarText ToolbarFromText(const QString& text);
QString ToolbarToText(const ToolbarText& buttons);

// The tags of a button hold what is stored of it, under the names of the fields: "Visible" is what
// the user wants shown. How it looks follows from them; a button that can't run is hidden.

/// Returns whether the program has the command of a button.
using CanRunButton = bool (*)(const QAction& button);

/// The buttons that every grid begins with.
void AddGridButtons(QToolBar& toolbar, CanRunButton canRun);
/// As it was designed: without the users' own buttons.
void ResetToolbarButtons(QToolBar& toolbar, CanRunButton canRun);
/// As the signed-in user has left it for the table. Gives the stored text; empty when there was
/// none.
QString BuildToolbar(QToolBar& toolbar, const QString& table, CanRunButton canRun);
/// The toolbar as it stands.
QString BuildToolbarFullString(const QToolBar& toolbar);
/// 0 no captions, 1 below the pictures, 2 beside them.
bool SaveToolbarString(int userId, const QString& table, const QString& text, int captions);
/// Of the button with that key: "1", "0", or nothing when there is none.
QString GetToolbarButtonEnabled(const QString& text, const QString& key);

// Who may press what.

/// Returns false for a button that the stored toolbar has switched off.
bool IsButtonSwitchedOn(const QAction& button);
/// Returns whether the button adds, changes or deletes records.
bool ChangesRecords(const QString& key);
/// Returns whether the signed-in user's role takes the button away. A toolbar that was set up for
/// an ordinary user overrides his role; nothing overrides a guest's.
bool IsButtonClosedToRole(const QString& key, bool hasOwnToolbar);
