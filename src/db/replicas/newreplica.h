#pragma once

#include <QString>

#include <vector>

/// A filter of a partial replica, as the user typed it.
struct ReplicaFilterRow {
    /// A name or a caption, like `field`.
    QString table;
    QString field;
    QString op;
    /// May hold alternatives: "Ржев;Тверь".
    QString value;
};

struct NewReplica {
    QString path;
    bool backup = true;
    bool readOnly = false;
    bool partial = false;
    std::vector<ReplicaFilterRow> filters = {};
};

/// Returns the path that is offered for a new replica of the open database.
QString ProposedReplicaPath();

/// Shows what stands against the replica and asks the questions that come before it. Returns
/// whether to go on.
[[nodiscard]] bool ConfirmReplica(const NewReplica& replica);

/// Makes the replica, after turning a plain database into a master, and shows the outcome. An
/// existing file is replaced only by a whole replica. The database is open afterwards whatever
/// happens, and is a plain one again when its first replica could not be made.
bool MakeReplica(const NewReplica& replica);
