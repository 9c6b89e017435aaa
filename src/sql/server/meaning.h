#pragma once

#include "sql/server/translation.h"

/// Rewrites what SQL Server would refuse, or would answer otherwise than a file does, because of
/// the types of the values or the place of a sub-select: conditions used as values and the other
/// way round, "&" with Null, division of whole numbers, yes as -1, the functions that the server
/// lacks, ORDER BY in a derived table.
///
/// It is the step before `TranslateSqlToSqlServer` and leaves to that what needs no types. It never
/// fails: an expression that it can't read stays as written. It also reads its own results and
/// does not change them again.
QString KeepMeaningOnServer(const QString& sql, const TypeOfField& typeOf);
