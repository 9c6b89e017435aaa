#pragma once

#include <QString>

/// A column of a table, with the names that are stored in the database.
struct StoredColumn {
    QString table;
    QString name;

    bool operator==(const StoredColumn&) const = default;
};
