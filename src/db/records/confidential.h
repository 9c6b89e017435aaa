#pragma once

#include "data/dberror.h"

#include <QString>

/// What the history and error reports show in place of a confidential value.
inline const QString maskedValue = QStringLiteral("*****");

/// Returns whether the column shows a password, or a field that is marked as confidential under the
/// column's own name or under its stored one. Call it inside a transaction, where the settings
/// can't be locked.
bool IsConfidentialField(const QString& table, const QString& field);

/// Returns an error about a value of the field, reworded if it would quote a confidential value.
DbError WithoutSecret(const DbError& error, const QString& table, const QString& field);
