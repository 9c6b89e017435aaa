#pragma once

#include <QString>

// These functions write names of tables and fields for SQL. They accept names with or without
// brackets.

/// Returns the name in brackets. A "]" inside it is doubled, so that a name can't change the
/// statement.
QString QuoteName(const QString& name);

/// Adds brackets only when the name needs them.
QString ToSqlName(const QString& name);
