#pragma once

#include "data/replica/member/layout.h"
#include "data/replica/member/ledger.h"

#include <QVariantList>

namespace Replica {

/// Creates the table unless the file has it from an earlier set.
void CreateConflictsTable(Database& file);
/// Throws when the table has lost one of the fields that `ConflictLog` writes.
void RequireConflictsTable(Database& file);

/// Keeps the values that an exchange is about to lose, in the file that receives.
class ConflictLog {
public:
    ConflictLog(Database& file, const Layout& layout);

    /// Keeps the value at `place` of a row's version. Files that lose the same value give its
    /// record the same identity, so that it stands once.
    void Keep(const MemberTable& table, const RowEntry& version, const QVariantList& values,
              int place);

    /// Returns how many values were kept, not counting settings.
    int Count() const { return m_count; }

private:
    Database& m_file;
    qint64 m_tableId = 0;
    std::optional<Ledger> m_ledger;
    Statement m_insert;
    int m_count = 0;
};

/// Returns whether the value is Null or an empty text.
bool IsBlank(const QVariant& value);

}  // namespace Replica
