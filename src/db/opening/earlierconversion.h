#pragma once

#include <QDate>
#include <QString>

#include <optional>

class Database;

/// A database that was made from a file of an older version, and lies where it was made.
struct EarlierConversion {
    QString path;
    QDate day;
    bool isOutdated = false;  ///< whether the old file has changed since

    bool operator==(const EarlierConversion&) const = default;
};

/// Notes in a new database, which will get the name `path`, that it was made from `oldFile`.
void NoteConversion(Database& database, const QString& oldFile, const QString& path);

/// Returns the newest database that was made from the file, on whatever computer.
std::optional<EarlierConversion> FindEarlierConversion(const QString& oldFile);
