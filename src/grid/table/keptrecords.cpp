/*
 * Works out after a save which records the current filters would hide, and hands their keys to the
 * query that fills the screen.
 */
#include "grid/table/keptrecords.h"

#include "db/records/rowset.h"
#include "db/tables/fields.h"
#include "util/text/literals.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

void KeptRecords::Keep(const ViewQuery& query, const QVariant& key) {
    const QString wanted = JoinConditions(query.filters, query.branch);
    if (wanted != m_wanted)
        m_keys.clear();
    m_wanted = wanted;
    // The keys kept so far are tested again together with the new one, so a record that matches
    // once more drops out.
    QVariantList keys = m_keys;
    if (Values::HasValue(key))
        keys += key;
    // An empty condition hides no record, so nothing needs keeping.
    if (wanted.isEmpty() || query.key.isEmpty() || keys.isEmpty())
        return Clear();
    // A condition on an empty field is neither true nor false, so NOT would lose such records.
    m_keys = RowSet::WithValues(query.table, query.key, keys)
                 .Visible()
                 .Where(u"IIF(%1, 1, 0) = 0"_s.arg(wanted))
                 .ValuesOf(query.key);
}

ViewQuery KeptRecords::AddedTo(ViewQuery query) const {
    if (JoinConditions(query.filters, query.branch) != m_wanted)
        return query;
    const int type = GetFieldType(query.table, query.key).type;
    for (const QVariant& key : m_keys)
        query.keptKeys += ToSqlLiteral(key, type);
    return query;
}
