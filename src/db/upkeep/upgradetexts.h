#pragma once

#include <QString>

#include <functional>
#include <optional>

// Settings as older versions wrote them, in the form that is read today. What has that form
// already, or can't be understood, comes back unchanged.

struct LookupTableAndField {
    QString table;
    QString field;
};
/// "tblDoctors.FullName". Nothing for a table alone and for a formula.
std::optional<LookupTableAndField> SplitLookupSource(const QString& text);

/// Levels named captions and Russian orders. `fieldOf` finds the field of a caption, or nothing.
QString UpgradeTreeLevels(const QString& levels,
                          const std::function<QString(const QString& caption)>& fieldOf);

/// "FOR INSERT DO UPDATE ..; FOR UPDATE DO DELETE ..".
QString UpgradeTriggers(const QString& triggers);
QString AddOperationTypes(const QString& triggers);

/// What a button beside the field opened, told by its name (see `CDb::GetLinkButton`).
int GuessLinkButton(const QString& field);

/// Buttons of six fields, the last one a file to open.
QString UpgradeToolbar(const QString& toolbar);

/// Rules of six fields, with a period and one text for operator and value.
QString UpgradeReminders(const QString& rules);

/// A definition of one sub-table that lacks the last field.
QString AddReadOnlyFlag(const QString& subTables);

QString AddClearDbItem(const QString& menu);
/// Menus were XML.
QString UpgradeMenu(const QString& menu);
