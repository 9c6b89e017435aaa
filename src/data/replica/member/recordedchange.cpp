/*
 * Runs a change of structure in a transaction and, in a master, records it for the replicas. The
 * constructor refuses replicas, silences the marking triggers and notes the schema version; the
 * Note methods are called along with the change; Commit compares the version and records what is
 * new. In a plain database only the transaction has an effect.
 */
#include "data/replica/member/recordedchange.h"

#include "data/replica/member/conflicts.h"
#include "data/replica/member/membership.h"
#include "data/replica/member/retyping.h"
#include "data/replica/member/sealing.h"
#include "data/sqlite/database.h"

using namespace Qt::StringLiterals;

namespace Replica {

namespace {

bool IsMasterOrRefuse(Connection& connection) {
    const ReplicaType type = StateOf(connection).type;
    // Relies on the order of the enum: whatever sorts after Master is refused.
    if (type > ReplicaType::Master)
        throw DbError(DbError::Kind::Other, fixedStructureRefusal.toString());
    return type == ReplicaType::Master;
}

}  // namespace

// Members are set up in the order of their declaration, so a refusal is thrown before a
// transaction begins.
RecordedChange::RecordedChange(Connection& connection)
    : m_connection(connection),
      m_isMaster(IsMasterOrRefuse(connection)),
      m_transaction(connection) {
    if (!m_isMaster)
        return;
    m_unmarked.emplace(connection.File());
    m_schemaVersion = connection.File().SchemaVersion();
}

void RecordedChange::NoteRenamed(const QString& table, const QString& field,
                                 const QString& newName) {
    if (m_isMaster)
        KeepFieldId(m_connection.File(), table, field, newName);
}

void RecordedChange::NoteRetyping(const QString& table, const ColumnDeclaration& newColumn,
                                  int oldType) {
    if (!m_isMaster)
        return;
    Database& file = m_connection.File();
    const qint64 tableId = RenewFieldId(file, table, newColumn, oldType);
    // These marks are written directly, so the silenced triggers don't matter. Rows whose values
    // don't fit the new type are not marked here.
    MarkRows(file, tableId, FindRetypedRows(table, newColumn, oldType, file).changed);
}

void RecordedChange::Commit() {
    Database& file = m_connection.File();
    // A change that leaves the schema as it was adds no stamp. The comparison comes first, since
    // adopting new tables creates triggers and so raises the version itself.
    if (m_isMaster && file.SchemaVersion() != m_schemaVersion) {
        RequireConflictsTable(file);
        AdoptStructure(file);
        Membership membership = *Membership::Read(file);
        membership.AddStructureChange();
        membership.Write(file);
    }
    // The stamp and the change it stands for are committed together, so neither can be kept
    // without the other.
    m_transaction.Commit();
}

}  // namespace Replica
