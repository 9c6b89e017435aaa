#pragma once

#include "grid/sort.h"

#include <QString>

/// The query behind a table on screen, in parts: whatever else changes, what the user may not see
/// stays out.
struct ViewQuery {
    QString table;
    /// A condition; see `GetRecordsPermissionWhere`.
    QString recordRules = {};
    Sort sort = {};
    /// The field that tells the records apart, and keeps equal ones in one order.
    QString key = {};

    QString Sql() const;
};
