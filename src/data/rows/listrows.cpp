/*
 * Changes rows in memory by building a complete new packed row each time, since a packed row
 * cannot be edited. Save and Add store it only after hooks.after has returned, so a hook that
 * throws leaves the list as it was.
 */
#include "data/rows/listrows.h"

#include "data/dberror.h"
#include "util/values/value.h"

PackedRow ListRows::Changed(const PackedRow& row, const RowChanges& changes) const {
    std::vector<QVariant> values;
    for (int i = 0; i < int(m_columns.size()); ++i) {
        const auto change = changes.find(i);
        if (change != changes.end())
            values.push_back(change->second);
        else
            values.push_back(row.IsGone() ? Values::Null() : row.Value(i, m_columns[i].type));
    }
    return PackedRow(values);
}

void ListRows::Save(quint32 row, const PackedRow&, const RowChanges& changes,
                    const SaveHooks& hooks) {
    if (m_rows[row].IsGone())
        throw DbError::RowGone();
    const PackedRow changed = Changed(m_rows[row], changes);
    hooks.after(changed);
    m_rows[row] = changed;
}

quint32 ListRows::Add(const RowChanges& changes, const SaveHooks& hooks) {
    const PackedRow added = Changed({}, changes);
    hooks.after(added);
    m_rows.push_back(added);
    return quint32(m_rows.size() - 1);
}

void ListRows::Delete(quint32 row) {
    // An empty row takes the place of the deleted one, so that later rows keep their numbers.
    m_rows[row] = {};
    RowStore::Delete(row);
}
