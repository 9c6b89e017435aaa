#pragma once

#include "data/recordset.h"
#include "db/settings/formulatext.h"
#include "sql/filters/filtercondition.h"

#include <QString>
#include <QVariant>

// Rules for colours, visibility, rights and exports compare one field of a record with a value.
// Unlike a filter's, that value may be an expression: "NOW - 30", "[Price]", "SELECT ...". One that
// the user has written himself reads only what he may see.

/// Returns whether the current record meets the condition. Returns false when the field is missing
/// or the query fails.
bool TestRecordCondition(Recordset& rows, const QString& field, const QString& op,
                         const FormulaText& value);

/// Returns whether a value that somebody types for a rule on the field has a meaning. Rules that
/// are stored already may hold others, such as 1.500 for one and a half.
bool IsReadableRuleValue(const FilterField& field, const QString& op, const QString& value);

/// Returns the value that a rule on a field of this type compares with now. The record's own data
/// is never run as SQL. Throws when the value can't be computed.
QVariant EvaluateRuleValue(const FormulaText& value, int fieldType, Recordset& rows);

/// Returns whether the value is SQL to be worked out, and not what a filter would take.
bool IsRuleExpression(const QString& value, int fieldType);
/// Returns "Да" for "True", "-1" and "1", "Нет" for "False" and "0", and any other text as it is.
QString YesNoWord(const QString& value);
