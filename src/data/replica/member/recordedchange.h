#pragma once

#include "data/connection.h"
#include "data/declaration.h"
#include "data/replica/member/marks.h"
#include "data/replica/replica.h"

#include <optional>

namespace Replica {

/// The transaction of one change of a file's structure. The master of a set records the change for
/// its replicas, which refuse to be changed themselves. In a plain database it is just a
/// transaction.
class RecordedChange {
public:
    explicit RecordedChange(Connection& connection);

    // These take the names as the file spelt them before the change.

    void NoteRenamed(const QString& table, const QString& field, const QString& newName);
    /// Call it before the values are converted. Every replica converts its own, so only the rows
    /// that read differently afterwards are sent to them.
    void NoteRetyping(const QString& table, const ColumnDeclaration& newColumn, int oldType);

    void Commit();

private:
    Connection& m_connection;
    const bool m_isMaster;
    Transaction m_transaction;
    /// Rewriting a table changes none of its values.
    std::optional<UnmarkedWrites> m_unmarked;
    qint64 m_schemaVersion = 0;
};

}  // namespace Replica
