#pragma once

#include "db/records/newrecord.h"

/// The record that the rows of a sub-table belong to.
struct ParentRecord {
    ParentLink link;
    /// What the link field of these rows holds.
    QVariant value;
};
