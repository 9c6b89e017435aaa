#pragma once

#include <QString>

/// Offers to convert a database of an older version, which wrote in the format of Microsoft Jet.
/// The new file lies beside the old one, which stays as it is. If one was made from it before, that
/// is offered first. Returns the path of the database to open, or an empty text when the user
/// declines or the old one can't be used, which he is told.
QString OpenOldDatabase(const QString& path);

/// Does the same with a backup that will take the place of the database `replaced`. It always makes
/// a new file, and leads nobody there who opens the old one later.
QString ConvertBackup(const QString& path, const QString& replaced);
