#pragma once

#include "db/tables/fields.h"
#include "sql/text/clauses.h"

#include <QString>

#include <vector>

/// Which records the joins and sub-selects of all views and all users' sub-tables find. Taken
/// before the keys of a table are replaced, it tells afterwards whether every record still finds
/// the same ones.
class FoundRecords {
public:
    /// Reads the keys of all rows that the joins give now. `key` is the counter of the table whose
    /// records get the keys 1 to N in the order of their old ones. Throws on failure.
    explicit FoundRecords(const StoredField& key);

    /// Throws a `DesignError` that names the views and sub-tables in which a record finds another
    /// one than before, or none.
    void RequireSame() const;

private:
    /// Whatever is joined, as a SELECT of the keys of its tables.
    struct Join {
        QString caption;
        QString sql;
        /// Which of its columns hold keys of the table being renumbered.
        std::vector<bool> isRenumbered;
        size_t found = 0;
    };

    void AddViews();
    /// Sub-selects find records by the key too, and no FROM clause tells of them.
    void AddSubSelects(const QString& view);
    void AddSubTables();
    /// `from` is the end of a SELECT. Leaves out what joins fewer tables that have keys.
    void Add(const QString& caption, const std::vector<JoinedTable>& tables, const QString& from,
             qsizetype fewestKeys = 2);
    /// Returns a sum over all rows that does not depend on their order.
    size_t Read(const Join& join, bool isRenumbered) const;

    const StoredField m_key;
    /// Ascending, so the new key of a record is its place here, counted from 1.
    std::vector<qint64> m_oldKeys;
    std::vector<Join> m_joins;
};
