#include "data/replica/member/recordedchange.h"

#include "data/replica/member/conflicts.h"
#include "data/replica/member/membership.h"
#include "data/replica/member/sealing.h"
#include "data/sqlite/database.h"

using namespace Qt::StringLiterals;

namespace Replica {

namespace {

bool IsMasterOrRefuse(Connection& connection) {
    const ReplicaType type = StateOf(connection).type;
    if (type > ReplicaType::Master)
        throw DbError(DbError::Kind::Other, fixedStructureRefusal.toString());
    return type == ReplicaType::Master;
}

}  // namespace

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

void RecordedChange::NoteRetyped(const QString& table, const QString& field) {
    if (!m_isMaster)
        return;
    Database& file = m_connection.File();
    MarkRows(file, table, RenewFieldId(file, table, field), u"1"_s);
}

void RecordedChange::Commit() {
    Database& file = m_connection.File();
    if (m_isMaster && file.SchemaVersion() != m_schemaVersion) {
        RequireConflictsTable(file);
        AdoptStructure(file);
        Membership membership = *Membership::Read(file);
        membership.AddStructureChange();
        membership.Write(file);
    }
    m_transaction.Commit();
}

}  // namespace Replica
