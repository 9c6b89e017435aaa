#pragma once

#include "db/tables/fields.h"

#include <QString>

#include <vector>

/// A stored field that holds keys of the table being renumbered.
struct SubTableLinkRecord {
    QString table;
    QString field;

    /// Returns whether the table holds the pairs of a many-to-many relation.
    bool IsManyToMany() const;
};

/// Returns whether the user may renumber this field now, and shows a box when not.
[[nodiscard]] bool MayMakeSequential(const StoredField& key);

/// Returns the fields that hold the key, whichever user's sub-table or whichever view tells of
/// them. The history is not among them. Throws when the database can't be read.
std::vector<SubTableLinkRecord> FindKeyLinks(const StoredField& key);

struct RenumberedKeys {
    /// The number of links that named a deleted record. They are negative now.
    qint64 orphans = 0;
};
/// Gives the records the keys 1 to N in the order of their old ones, and updates the links, all in
/// one transaction. The grids are closed for that time; the caller closes other windows that hold
/// keys. Throws when it is refused or fails, and nothing has changed then.
RenumberedKeys MakeSequential(const StoredField& key, const std::vector<SubTableLinkRecord>& links);
