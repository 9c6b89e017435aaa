#pragma once

#include "sql/text/renaming.h"

#include <QString>

// Where a field is stored, and which views show it. These functions throw when the database can't
// be read.

/// Returns the name as the database spells it. Throws when the table or view has no such field.
QString RequireFieldName(const QString& table, const QString& field);

/// Returns whether the field is a column of the base table, and not one that only the view has.
bool IsStoredField(const QString& table, const QString& field);

/// Returns the renaming of a field in its base table, or in the view that calculates it, and in all
/// views that pass it on.
FieldRenaming RenamingOf(const QString& table, const QString& field, const QString& newName);

/// Returns the calculated fields of all views whose formulas use the field, or another calculated
/// field that does: "qdfMain.AgeCalc".
QStringList FindFieldsCalculatedFrom(const QString& table, const QString& field);
