#pragma once

#include <QString>

#include <vector>

class Connection;
class Database;

// In a member of a replica set, triggers leave a mark in `MSysChanged` for every row that anybody
// adds, changes or deletes. They name no field, so they outlive every change of their table.

/// While it lives, writes of this connection leave no mark, and so do not travel to other replicas.
/// It does nothing in a database that is no member of a set.
class UnmarkedWrites {
public:
    explicit UnmarkedWrites(Connection& connection);
    /// Use this for a file that is known to be a member.
    explicit UnmarkedWrites(Database& member);
    ~UnmarkedWrites();
    Q_DISABLE_COPY_MOVE(UnmarkedWrites)

private:
    void Suspend(Database& member);

    Database* m_member = nullptr;
    int m_wereEnabled = 1;
};

namespace Replica {

struct Mark {
    qint64 key = 0;
    qint64 time = 0;  ///< of the last change, in milliseconds since 1970
    /// Becomes the identity of a new row. It is drawn at the first mark, so that a backup that
    /// holds the row knows it by the same number.
    qint64 random = 0;
};

void CreateMarksTable(Database& file);
void CreateMarkTriggers(Database& file, const QString& table, qint64 tableId);
void DropMarkTriggers(Database& file);

/// Marks the rows that meet a condition in SQLite's own dialect.
void MarkRows(Database& file, const QString& table, qint64 tableId, const QString& condition);
void MarkRows(Database& file, qint64 tableId, const std::vector<qint64>& keys);
bool HasMarks(Database& file);
/// Returns the marks of a table in the order of their keys.
std::vector<Mark> ReadMarks(Database& file, qint64 tableId);
void DeleteMark(Database& file, qint64 tableId, qint64 key);
void DeleteAllMarks(Database& file);

}  // namespace Replica
