#pragma once

#include <QString>

/// Offers to convert a database of an older version, which wrote in the format of Microsoft Jet.
/// The new file lies beside the old one, which stays as it is. Returns its path, or an empty text
/// when the user declines or the database can't be used, which he is told.
QString ConvertOldDatabase(const QString& path);

/// Does the same to open it, but offers the database that was made from it before, if there is one.
QString OpenOldDatabase(const QString& path);
