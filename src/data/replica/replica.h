#pragma once

#include <QString>

#include <functional>
#include <vector>

class Connection;

/// The numbers are stored in the files.
enum class ReplicaType { None = 0, Master = 1, Full = 2, Partial = 3 };

/// A set of database files that work apart and exchange their changes. Data may change in every
/// member of the set, the structure only in its master. All calls throw `DbError` when they fail.
namespace Replica {

/// Receives the share of the work that is done, from 0 to 100. It must not run the event loop.
using Progress = std::function<void(int percent)>;

/// The ordinary table that keeps the values which an exchange overwrote or dropped before the other
/// side had seen them. Its fields: ID, TableName, KeyFieldID, FieldName, LostValue, LostPic and
/// ConflictTime. For a setting, FieldName holds the setting's name.
inline constexpr QStringView conflictsTable = u"tblReplicaConflicts";

/// The text of the error with which a full or partial replica answers a change of its structure.
inline constexpr QStringView fixedStructureRefusal =
    u"Невозможно изменение структуры базы данных для этой реплики. Структуру можно менять только в "
    u"основной реплике!";

struct State {
    ReplicaType type = ReplicaType::None;
    bool readOnly = false;
    /// Rises with every change of the structure, whether made here or received.
    int structureVersion = 0;
};
/// A database on a server, like a plain file, has the type `None`.
State StateOf(Connection& connection);

/// Makes a plain database the master of a new set, in one transaction. Throws `FileInUse` when
/// others have it open.
void MakeReplicable(Connection& connection);

struct Filter {
    QString table;
    QString condition;  ///< Jet SQL on the fields of that table
};

struct Options {
    bool readOnly = false;
    bool partial = false;
    /// A partial replica holds the rows that meet all filters of their table, and no rows of a
    /// table without one. Settings and user accounts always go whole.
    std::vector<Filter> filters = {};
};
/// Writes a new member of the set of `source`, which must not be partial. A file that has the name
/// already is replaced only when the new one is whole, and never when somebody has it open.
void CreateReplica(Connection& source, const QString& path, const Options& options,
                   const Progress& progress = {});

enum class Direction { Send = 1, Receive = 2, Both = 3 };
/// Exchanges changes with another member of the set. Each direction is one transaction of the
/// receiving file, so after a failure the first of two may have been completed. Returns the number
/// of values that went into the conflicts table, not counting settings.
int Synchronize(Connection& connection, const QString& otherPath, Direction direction,
                const Progress& progress = {});

/// A field whose values are keys of the table `target`.
struct Reference {
    QString table;
    QString field;
    QString target;
};
/// Returns the keys of the rows that name a deleted row. A row that a partial replica merely lacks
/// is not deleted. A plain database, or one without the field, has none.
std::vector<qint64> RowsNamingDeleted(Connection& connection, const Reference& reference);

/// Turns a copy of a member into a plain, writable database again. Does nothing if it is one
/// already. Must not be called in a transaction.
void LeaveSet(Connection& copy);

}  // namespace Replica
