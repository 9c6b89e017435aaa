#pragma once

#include <QString>

/// Returns whether nobody else has the database open. A server has no lock that tells, so there
/// the list of signed-in users does, in which a user with several programs counts once.
bool IsAloneInDatabase();
/// Returns the same, and otherwise shows a message that the work, such as "изменения структуры
/// БД", can't be done now.
bool HasExclusiveUse(const QString& work, const QString& title);
/// Returns the text that tells him so.
QString ExclusiveUseRefusal(const QString& work);
