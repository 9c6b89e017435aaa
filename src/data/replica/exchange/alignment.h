#pragma once

#include "data/replica/member/conflicts.h"
#include "data/replica/replica.h"

namespace Replica {

/// Changes the fields of a file whose types the set has changed. They get their new ids in `own`,
/// the file's layout. Each value is converted by itself, since the giver may not hold all rows. One
/// that doesn't fit the new type is emptied, and goes to `conflicts` if `model` has never seen it.
void CarryRetypedFields(Database& file, Layout& own, Database& model, const Layout& wanted,
                        ConflictLog& conflicts);

/// Makes the structure of a file like that of a member which has a newer one. The caller holds a
/// transaction, calls `Begin`, brings in the rows and calls `Finish`.
class Alignment {
public:
    /// The layouts are those of both files before the exchange, with the retyped fields carried.
    Alignment(Database& file, const Layout& own, Database& model, const Layout& wanted)
        : m_file(file), m_own(own), m_model(model), m_wanted(wanted) {}

    /// Drops, renames and adds tables and fields, and removes what could refuse the rows of
    /// `model`. Dropped values that `model` has never seen go to `conflicts`.
    void Begin(ConflictLog& conflicts);
    /// Sets defaults, NOT NULL, positions, indexes and views. Rows that it has to change for that
    /// are marked.
    void Finish();
    /// Creates missing indexes in a file of the same structure, which may still differ in the
    /// indexes of link fields.
    void AddMissingIndexes();

    /// Returns the filter with the new names of its fields.
    Filter WithNewNames(Filter filter) const;

private:
    void KeepUnseenValues(const MemberTable& table, ConflictLog& conflicts);
    void DropOtherViewsAndIndexes();
    void ChangeFields(const MemberTable& own, const MemberTable& wanted);
    void Declare(const MemberTable& wanted);
    void CreateIndexes(const MemberTable& table);
    void PrepareForUniqueIndex(const MemberTable& table, const QStringList& fields);
    void ReplaceValues(const MemberTable& table, const ColumnDeclaration& column,
                       const QString& from, const QString& to);
    void Run(const QString& sql);

    Database& m_file;
    const Layout& m_own;
    Database& m_model;
    const Layout& m_wanted;
};

}  // namespace Replica
