#pragma once

#include "data/dberror.h"
#include "db/tables/confidentialfield.h"

#include <QString>

/// What the history and error reports show in place of a confidential value.
inline const QString maskedValue = QStringLiteral("*****");

/// Returns an error about a value of the field, reworded if it would quote a confidential value.
DbError WithoutSecret(const DbError& error, const QString& table, const QString& field);
