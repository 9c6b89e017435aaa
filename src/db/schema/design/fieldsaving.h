#pragma once

#include "db/schema/design/fielddesign.h"

// The steps of `SaveField`. They run inside its transaction and throw on failure.

SavedField AddField(FieldDesign field);
/// Changes the properties, the index and the type under the old name, and renames last.
SavedField UpdateField(FieldDesign field);

/// Renames a column of a table or view, in all views and settings too.
void RenameField(const QString& table, const QString& field, const QString& newName);

/// Returns the fields of the unique index that the design asks for, under their present names.
QStringList UniqueFieldsOf(const FieldDesign& field);

/// Makes a unique index over the fields. When rows repeat, the error lists some of them.
void MakeUnique(const QString& table, const QStringList& fields);
