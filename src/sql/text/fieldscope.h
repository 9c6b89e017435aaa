#pragma once

#include "sql/text/clauses.h"
#include "sql/text/sqltext.h"

#include <optional>
#include <utility>

/// A place where an SQL text names a field: "a.Name", "Name" or, all fields at once, "*".
struct FieldUse {
    TokenRange range;
    QString qualifier;
    QString field;
    std::optional<JoinedTable> owner = {};
};

/// The tables whose fields an SQL text may name: those of its FROM clause. In a sub-select its own
/// come first.
class FieldScope {
public:
    /// Without `fieldsOf` only qualified names have an owner.
    explicit FieldScope(std::vector<JoinedTable> tables = {}, const FieldsOfTable& fieldsOf = {});

    /// A bare name means the first table that has the field. Nothing when none has.
    std::optional<JoinedTable> OwnerOf(const QString& qualifier, const QString& field) const;

    /// All fields that the text names. Keywords and column names look like fields without an owner.
    std::vector<FieldUse> FindUses(const SqlText& text) const;

private:
    void FindUses(const SqlText& text, TokenRange range, std::vector<FieldUse>& uses) const;

    FieldsOfTable m_fieldsOf;
    std::vector<std::pair<JoinedTable, QStringList>> m_tables;
};
