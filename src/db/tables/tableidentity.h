#pragma once

#include <QString>

/// Identifies the table or view that a grid shows, and the table that holds its records.
struct TableIdentity {
    QString name;
    QString baseTable = {};
    /// "TABLE" or "VIEW".
    QString type = {};
    /// The query of a view.
    QString sql = {};
};
