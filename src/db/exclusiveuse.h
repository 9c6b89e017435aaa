#pragma once

#include <QString>

/// Returns whether nobody else has the database open. Otherwise it shows a message that the work,
/// such as "изменения структуры БД", can't be done now.
bool HasExclusiveUse(const QString& work, const QString& title);
/// Returns the text that tells him so.
QString ExclusiveUseRefusal(const QString& work);
