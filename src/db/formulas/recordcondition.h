#pragma once

#include "data/recordset.h"

#include <QString>
#include <QVariant>

// Rules that look at single records - colours, visibility, rights, exports - compare one of its
// fields. Their values may ask for more than a filter's: "NOW - 30", "[Price]", "SELECT ...".

/// Whether the current record meets the condition. A rule that can't be tried, because its field is
/// gone or its query fails, is not met.
bool TestRecordCondition(Recordset& rows, const QString& field, const QString& op,
                         const QString& value);

/// What a rule on a field of that type compares with at this moment. What is in the record itself
/// is never run. Raises when it can't be worked out.
QVariant EvaluateRuleValue(const QString& value, int fieldType, Recordset& rows);

/// Returns whether the value is SQL to be worked out, and not what a filter would take.
bool IsRuleExpression(const QString& value, int fieldType);
/// Returns "Да" for "True", "-1" and "1", "Нет" for "False" and "0", and any other text as it is.
QString YesNoWord(const QString& value);
