#pragma once

#include <QString>

/// Returns whether nobody else has the database open. On a server no other program may be
/// connected, not even under the same account, and no other user listed as signed in.
bool IsAloneInDatabase();
/// Returns the same, and otherwise shows a message that the work, such as "изменения структуры
/// БД", can't be done now.
bool HasExclusiveUse(const QString& work, const QString& title);
/// Returns the text that tells him so, with the names of those who are in.
QString ExclusiveUseRefusal(const QString& work);
/// Returns a sentence that names the other users of the database and, when it is a file, their
/// computers.
QString TellOtherUsers();
