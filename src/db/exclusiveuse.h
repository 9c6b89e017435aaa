#pragma once

#include <QString>

/// Whether nobody else has the database open. Otherwise the user is told that the work, "изменения
/// структуры БД", can't be done now.
bool HasExclusiveUse(const QString& work, const QString& title);
/// Returns the text that tells him so.
QString ExclusiveUseRefusal(const QString& work);
