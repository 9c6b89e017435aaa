#pragma once

#include <QString>

/// A column of a table, by the names that the database has for them.
struct StoredColumn {
    QString table;
    QString name;

    bool operator==(const StoredColumn&) const = default;
};
