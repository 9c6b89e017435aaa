#pragma once

#include "db/tables/fields.h"

#include <QString>

#include <vector>

/// Where the values of one column come from. Both lists name a field once for every table or view
/// that the value passes through. A formula begins anew: the fields that it reads are not listed.
struct ColumnOrigin {
    QString name;
    /// The fields whose values the column shows.
    std::vector<StoredField> shows = {};
    /// The fields that a change in the column would write. For a joined column that is the foreign
    /// key, since the user chooses another record there.
    std::vector<StoredField> writes = {};
};

/// Returns the origins of the columns of a table or view, in their order, through any depth of
/// aliases, joins and unions. Returns none when there is no such table. Throws when the database
/// can't be read.
std::vector<ColumnOrigin> GetColumnOrigins(const QString& table);
/// The same for the columns of a SELECT. Also throws when the query is faulty.
std::vector<ColumnOrigin> GetQueryColumnOrigins(const QString& query);

/// Two stored fields that a view compares with "=" to join their tables. `second` belongs to the
/// table that stands later in FROM, or to the query around a sub-select.
struct JoinedFields {
    StoredField first;
    StoredField second;
};
/// Returns the pairs of all joins and sub-selects of a view, whichever columns it shows, but not
/// those of the views that it reads. Throws when the database can't be read.
std::vector<JoinedFields> GetJoinedFields(const QString& view);
