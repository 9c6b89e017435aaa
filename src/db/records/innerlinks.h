#pragma once

#include "db/records/foreignkeys.h"
#include "db/records/newrecord.h"
#include "db/records/rowset.h"
#include "db/records/saverecord.h"

#include <map>
#include <vector>

// A record and the rows of its sub-tables may also name each other: a patient has visits and
// conclusions, and a conclusion names its visit. Such an inner link must never lead from one
// patient to a visit of another.

/// The keys of original rows with those of their copies, by stored table.
using CopiedKeys = std::map<QString, std::vector<std::pair<QVariant, QVariant>>>;

/// The inner links of a record that is being copied.
class InnerLinks {
public:
    /// Takes the record and the rows that are copied with it.
    explicit InnerLinks(const std::vector<RowSet>& originals);

    /// Lets each copy name the copy of the row that its original names. Empties the link where that
    /// row belongs to one of the originals and was not copied, unless the field must have a value.
    void Restore(const CopiedKeys& copies) const;

private:
    struct Link {
        ForeignKey key;
        /// The rows that it may name: the originals and what belongs to them.
        RowSet targets;
        bool mayBeEmpty = true;
    };
    static void Restore(const Link& link, const CopiedKeys& copies);

    std::vector<Link> m_links;
};

/// Leaves out of a new row's values the links to rows that do not belong to the record above, which
/// `above` names by this value. Fields that must have a value keep it.
void DropForeignLinks(FieldValues& values, const QString& table, const ParentLink& above,
                      const QVariant& value);
