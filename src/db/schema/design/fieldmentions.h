#pragma once

#include "db/cdb.h"
#include "db/tables/fields.h"
#include "sql/text/renaming.h"

#include <QStringList>

// Keeps the settings of all tables and users in step with a field. Call these functions while the
// tables and views still have the field under its old name, and in a transaction: they throw on
// failure.

/// Puts a new field on the record forms that name their fields, and into the lists of the rules for
/// visibility. Call it when the tables and views have the field.
void AddFieldToSettings(const QString& table, const QString& field);

/// Moves the field's own settings to its new name, and renames it wherever a setting names it.
void RenameFieldInSettings(const FieldRenaming& renaming);

/// Returns the settings of this machine that name the field, with its new name. They are no part of
/// the transaction, so call this before it and store them after its commit.
SettingsList RenamedSettingsHere(const FieldRenaming& renaming);

/// Renames the caption wherever a setting names the field by it. Call it after the new caption was
/// written: a view that has a caption of its own for the field is left alone.
void RenameCaptionInSettings(const FieldRenaming& field, const QString& oldCaption,
                             const QString& newCaption);

/// Deletes the settings of the columns, and takes the columns out of layouts, sorts, filters,
/// totals, tree levels, and rules for colours, visibility and field permissions.
void RemoveColumnsFromSettings(const std::vector<StoredField>& columns);

/// Returns, in words for the user, the settings that won't work as before without the columns.
QStringList FindSettingsThatNeed(const std::vector<StoredField>& columns);
