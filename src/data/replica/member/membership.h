#pragma once

#include "data/replica/replica.h"

#include <QByteArray>

#include <optional>

class Database;

namespace Replica {

/// What a file knows about its place in a set: the one row of `MSysReplica`. A file has no number
/// of its own, so that copies and restored backups are ordinary members.
struct Membership {
    qint64 setId = 0;
    ReplicaType type = ReplicaType::None;
    bool readOnly = false;
    std::vector<Filter> filters = {};
    /// A random stamp for each change of the structure, the oldest first. The history of a file
    /// that has yet to receive some changes is the beginning of the master's.
    QByteArray history = {};

    /// Returns no value for a plain database.
    static std::optional<Membership> Read(Database& file);
    void Write(Database& file) const;

    void AddStructureChange();
    int StructureVersion() const;
};

/// Creates all service tables of a member, empty.
void CreateServiceTables(Database& file);
/// Drops them, and the triggers that write to them.
void DropServiceTables(Database& file);

/// Lets the connection write to a read-only replica while it lives.
class WritableScope {
public:
    explicit WritableScope(Database& file);
    ~WritableScope();
    Q_DISABLE_COPY_MOVE(WritableScope)

private:
    Database& m_file;
    const bool m_wasQueryOnly;
};

}  // namespace Replica
