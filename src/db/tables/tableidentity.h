#pragma once

#include <QString>

/// What a grid shows by its name in the database, and the table that holds its records.
struct TableIdentity {
    QString name;
    QString baseTable = {};
    /// "TABLE" or "VIEW".
    QString type = {};
    /// Of a view.
    QString sql = {};
};
