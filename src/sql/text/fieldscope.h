#pragma once

#include "sql/text/clauses.h"
#include "sql/text/sqltext.h"

#include <optional>
#include <utility>

/// A place where an SQL text names a field, as "a.Name" or "Name", or all fields, as "*".
struct FieldUse {
    TokenRange range;
    QString qualifier;
    QString field;
    std::optional<JoinedTable> owner = {};
    /// The owner is a table of a sub-select, even where the query around joins the same one. A "*"
    /// alone is inner when it stands in a sub-select.
    bool isInner = false;
};

/// The tables whose fields an SQL text can name: those of its FROM clause. In a sub-select, its own
/// tables are searched first.
class FieldScope {
public:
    /// Without `fieldsOf`, an owner is found only for qualified names.
    explicit FieldScope(std::vector<JoinedTable> tables = {}, const FieldsOfTable& fieldsOf = {});

    /// Returns the table that has the field, or null. A name without a qualifier belongs to the
    /// first table that has such a field.
    std::optional<JoinedTable> OwnerOf(const QString& qualifier, const QString& field) const;

    /// Returns all places that may name a field. Keywords and column aliases are among them, but
    /// have no owner.
    std::vector<FieldUse> FindUses(const SqlText& text) const;

private:
    void FindUses(const SqlText& text, TokenRange range, std::vector<FieldUse>& uses) const;

    using Table = std::pair<JoinedTable, QStringList>;
    std::vector<Table>::const_iterator FindOwner(const QString& qualifier,
                                                 const QString& field) const;

    FieldsOfTable m_fieldsOf;
    /// Those of the query around a sub-select come last.
    std::vector<Table> m_tables;
    size_t m_innerTables = 0;
};
