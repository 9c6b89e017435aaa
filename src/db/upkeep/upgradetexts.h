#pragma once

#include "db/permissionrules.h"
#include "util/files/linkkind.h"

#include <QString>

#include <functional>
#include <optional>

// Convert settings written by older versions to the current format. A text that is already current,
// or can't be understood, is returned unchanged.

struct LookupTableAndField {
    QString table;
    QString field;
};
/// Splits "tblDoctors.FullName". Returns no value for a lone table or a formula.
std::optional<LookupTableAndField> SplitLookupSource(const QString& text);

/// Converts tree levels that used captions and Russian sort orders. `fieldOf` returns the field for
/// a caption, or an empty text.
QString UpgradeTreeLevels(const QString& levels,
                          const std::function<QString(const QString& caption)>& fieldOf);

/// Converts triggers written as "FOR INSERT DO UPDATE ..; FOR UPDATE DO DELETE ..".
QString UpgradeTriggers(const QString& triggers);
QString AddOperationTypes(const QString& triggers);

/// Guesses from a field's name what its link button opens.
LinkKind GuessLinkButton(const QString& field);

/// Converts buttons of six fields, the last of which was a file to open.
QString UpgradeToolbar(const QString& toolbar);

/// Converts rules of six fields, which had a period and one text for operator and value.
QString UpgradeReminders(const QString& rules);

/// Completes a sub-table definition that lacks its last field.
QString AddReadOnlyFlag(const QString& subTables);

/// Converts rules on records that look for a part of a text. "%", "_" and "[ ]" were wildcards
/// there, and still are in the same pattern of LIKE. `soughtBy` returns the texts that a rule looks
/// for, or none when it compares no text.
QString UpgradeRecordRules(const QString& rules,
                           const std::function<QStringList(const RecordPermissionRule&)>& soughtBy);

QString AddClearDbItem(const QString& menu);
/// Converts a menu that was stored as XML.
QString UpgradeMenu(const QString& menu);
