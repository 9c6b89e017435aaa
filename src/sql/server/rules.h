#pragma once

#include "sql/server/draft.h"

/// The steps of `TranslateSqlToSqlServer`. Nothing outside this folder needs them.
namespace ServerRules {

// Tables and views: definitions.cpp

/// Replaces the column types of CREATE TABLE and ALTER TABLE and names the key after the table.
void TranslateTableDefinition(Draft& draft);
/// Removes the parentheses round the join chains of a view.
void UnnestViewJoins(Draft& draft);
/// Removes a view's outer ORDER BY, which the server refuses, unless TOP depends on it.
void DropViewOrder(Draft& draft);

// Functions: calls.cpp

/// Rewrites Int, CStr, CInt, CBool, Format and Val.
void TranslateConversions(Draft& draft);
void TranslateNow(Draft& draft);
/// Turns IIf(IsNull(x), default, x) into ISNULL(x, default).
void TranslateNullDefaults(Draft& draft);
void ConvertMidToSubstring(Draft& draft);
void TranslateInStr(Draft& draft);
/// Turns IIf and Switch into CASE.
void TranslateChoices(Draft& draft);

// Operators and literals: expressions.cpp

void TranslateDateLiterals(Draft& draft);
/// Turns "&" into "+" and converts the fields beside it that are not texts.
void TranslateConcatenation(Draft& draft);
/// Makes (GETDATE() - x) a number of days; on the server it would be a date.
void TranslateDateArithmetic(Draft& draft);
void ConvertConcatenatedCounts(Draft& draft);
/// Turns [!a-c] in a LIKE pattern into [^a-c].
void TranslateLikeClasses(Draft& draft);
/// Writes True and False as 1 and 0, or as a comparison where a condition is expected.
void TranslateTruthValues(Draft& draft);
/// Turns "x" into 'x' when the statement has no single quote.
void TranslateQuotationMarks(Draft& draft);
/// Turns every "x" into 'x'.
void UseSingleQuotes(Draft& draft);

// Names and the select list: names.cpp

/// Replaces later uses of a column's alias, which the server does not allow, by its expression.
void ExpandAliasReferences(Draft& draft);
void BracketReservedNames(Draft& draft);
/// Turns [table]![field] into [table].[field].
void WriteDots(Draft& draft);
/// Turns "SELECT t.*, * FROM t" into "SELECT t.* FROM t".
void DropDoubledStar(Draft& draft);
void TidyBlanksBeforeAs(Draft& draft);

}  // namespace ServerRules
