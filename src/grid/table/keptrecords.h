#pragma once

#include "db/queries/viewquery.h"

#include <QVariant>

/// The records that stay on screen after they were saved, although the filters no longer match
/// them. Otherwise another record would become current unnoticed, and the next entry would be made
/// for that one. Only the screen shows them: whatever counts, prints or changes the rows of the
/// table uses the query without them.
class KeptRecords {
public:
    /// Keeps the record with this key, unless it matches the query or the user may not see it.
    /// Forgets those that match again or are gone, and all of them when the query has other filters
    /// or another branch than before. The key may be empty.
    void Keep(const ViewQuery& query, const QVariant& key);
    void Clear() { m_keys.clear(); }

    bool IsEmpty() const { return m_keys.isEmpty(); }
    bool Has(const QVariant& key) const { return m_keys.contains(key); }
    /// Returns the query with the kept records added, unless it has other filters than they.
    ViewQuery AddedTo(ViewQuery query) const;

private:
    /// The condition of the filters and the branch that the records were kept under.
    QString m_wanted;
    QVariantList m_keys;
};
