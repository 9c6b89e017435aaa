#pragma once

#include <QString>
#include <QToolBar>

#include <vector>

/// One button of a stored toolbar.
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

    /// Reads the members in their order, separated by "|".
    static ToolbarButtonRecord FromText(const QString& text);
    QString ToText() const;
};
using ToolbarText = std::vector<ToolbarButtonRecord>;

/// Reads buttons that are separated by "~" or, in older texts, by line ends.
ToolbarText ToolbarFromText(const QString& text);
QString ToolbarToText(const ToolbarText& buttons);

// A button keeps its stored record in its tags, so hiding or disabling it for the moment does not
// change what is stored. A button whose command the program lacks is hidden.

/// Returns whether the program has the command of a button.
using CanRunButton = bool (*)(const QAction& button);

/// Adds the built-in buttons to an empty toolbar.
void AddGridButtons(QToolBar& toolbar, CanRunButton canRun);
/// Restores the defaults of the built-in buttons and removes the user's own ones.
void ResetToolbarButtons(QToolBar& toolbar, CanRunButton canRun);
/// Applies the toolbar that is stored for the signed-in user and the table. Returns the stored
/// text, or an empty text when there is none or it is damaged.
QString BuildToolbar(QToolBar& toolbar, const QString& table, CanRunButton canRun);
/// Returns the text under which the toolbar would be stored.
QString BuildToolbarFullString(const QToolBar& toolbar);
/// Stores a user's toolbar for a table and returns false when that fails. `captions` is 0 for no
/// captions, 1 for captions below the pictures and 2 for captions beside them.
bool SaveToolbarString(int userId, const QString& table, const QString& text, int captions);
/// Returns "1" or "0" for a button of a stored toolbar, or an empty text when it has no such
/// button.
QString GetToolbarButtonEnabled(const QString& text, const QString& key);

/// Returns the key of the built-in button that `key` is another name for, or else `key` itself.
QString CommandKeyOf(const QString& key);

// Who may press what.

/// Returns whether the button adds, changes or deletes records.
bool ChangesRecords(const QString& key);
/// Returns whether the signed-in user's role takes the button away. A toolbar that was set up for
/// an ordinary user overrides his role; nothing overrides a guest's.
bool IsButtonClosedToRole(const QString& key, bool hasOwnToolbar);
