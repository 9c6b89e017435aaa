#pragma once

#include "data/declaration.h"

#include <vector>

class Database;

// Every table and field of a set has a random id, which is stored in `MSysFields`. It distinguishes
// a renamed field from a dropped one, and a new table from an old one of the same name.

namespace Replica {

struct MemberField {
    qint64 id = 0;
    ColumnDeclaration column;
    /// The value that rows older than the field have in it, as SQLite writes it.
    QString firstDefault;
};

struct MemberTable {
    qint64 id = 0;
    QString name;
    std::vector<MemberField> fields;  ///< in the table's order, with its key

    /// Returns null when the table has no field of that id.
    const MemberField* Find(qint64 fieldId) const;
    TableDeclaration Declaration() const;
    /// Returns the bracketed names of all fields, separated by commas.
    QString FieldList() const;
    int KeyPlace() const;
};

using Layout = std::vector<MemberTable>;

void CreateLayoutTable(Database& file);
/// Throws when another program has changed the fields of a table.
Layout ReadLayout(Database& file);
void WriteLayout(Database& file, const Layout& layout);
/// Returns null when there is no table of that id.
const MemberTable* FindTable(const Layout& layout, qint64 tableId);

// For the master.

/// Gives ids to new tables and fields, and triggers to new tables, and forgets the ids of those
/// that are gone. Returns the new tables.
Layout UpdateLayout(Database& file);
/// Keeps the id of a field that is being renamed.
void KeepFieldId(Database& file, const QString& table, const QString& field,
                 const QString& newName);
/// Makes a field that gets another type count as a new one, whose id tells that it was made of the
/// old one. Returns the id of its table.
qint64 RenewFieldId(Database& file, const QString& table, const ColumnDeclaration& newColumn,
                    int oldType);

/// Returns the field of the table that was made of the one with that id by changing its type, or
/// null when there is none.
const MemberField* FindRetyped(const MemberTable& table, qint64 fieldId);

}  // namespace Replica
