#pragma once

#include "db/schema/design/fielddesign.h"

// The names that the field dialog proposes for a new field.

/// Returns the field's name with the ending that its kind and type ask for: "Calc", "Pic" or none.
QString NameForKind(const FieldDesign& field);
/// Turns the proposal "Новое поле 3" into "Картинка 3" and back. Returns any other caption as it
/// is.
QString CaptionForType(const FieldDesign& field);

/// Returns whether it is a name like "Field3Calc".
bool IsProposedCalcName(const QString& name);
/// Returns a free name such as "ClientNameCalc" for a field from another table.
QString NameForSource(const FieldDesign& field);
/// Returns a name for the foreign key to the other table: "ClientID" for "tblClients".
QString NameForForeignKey(const ViewFieldSource& source);
