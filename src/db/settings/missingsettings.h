#pragma once

#include <QString>

/// Copies the settings of one table, the signed-in user's included, that the other one lacks.
/// Throws on failure.
void CopyMissingSettings(const QString& fromTable, const QString& toTable);
