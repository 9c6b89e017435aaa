#pragma once

#include "data/odbc/servertexts.h"

/// Rewrites a Jet statement for PostgreSQL, and throws what the Jet parser throws. It knows as much
/// as tests need: yes/no is a small integer of 1 or 0, and texts compare without letter case.
///
/// PostgreSQL tells names apart by their letter case, so each name is written as it was first
/// spelled in a CREATE or ALTER of this process.
QString TranslateToPostgres(const QString& sql, const ServerTexts::FieldTypes& typeOf = {});
void ForgetPostgresSpellings();

/// Returns the statements that create the collation and the functions that translated texts use.
QString PostgresHelpers();

/// The name that the translation gives to an item without one.
inline constexpr QStringView unnamedPostgresColumn = u"unnamed";
