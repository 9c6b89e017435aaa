#pragma once

#include "db/queries/sort.h"

#include <QString>

#include <vector>

/// The query behind a table on screen, in parts: whatever else changes, what the user may not see
/// stays out.
struct ViewQuery {
    QString table;
    // Conditions, each as it would stand alone.
    QString filters = {};      ///< of the filter bar
    QString branch = {};       ///< of the tree
    QString recordRules = {};  ///< see `GetRecordsPermissionWhere`
    Sort sort = {};
    /// The field that tells the records apart, and keeps equal ones in one order.
    QString key = {};

    QString Where() const;
    QString OrderBy() const;
    QString Sql() const;
    /// What to ask instead when the query fails, the least loss first: without the sort, without
    /// the filters too. The record rules are in all of them.
    std::vector<ViewQuery> Retries() const;
};

/// Both must hold. A part that offers a choice ("A OR B") is put in brackets.
QString JoinConditions(const QString& first, const QString& second);
