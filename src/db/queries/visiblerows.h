#pragma once

#include <QString>

/// Returns a SELECT that an administrator has written, with every table and view in it cut down to
/// the records that the signed-in user may see. Without rules on them the text comes back as it is.
QString WithRecordRules(const QString& query);
/// The same for a SELECT that the user may have written himself. His hidden fields read as null, so
/// that no alias, expression or sum gets round a rule.
QString WithUserRules(const QString& query);
/// Returns whether a SELECT, or one inside a formula, names a field that the signed-in user may not
/// see in a table that it reads.
bool QueryNamesHiddenField(const QString& formula);
