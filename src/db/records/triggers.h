#pragma once

#include "db/records/recordchange.h"

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

// Triggers are actions that an administrator attached to a table, for when this program adds or
// changes a record of it: statements, and files to open.

/// What the triggers of one save did, and what is left to do when it is committed. Dropped with a
/// save that failed.
struct TriggerRun {
    struct Failure {
        QString statement;
        QString reason;
    };
    /// A statement gave the file that a record names another name.
    struct Rename {
        QString oldPath;
        QString newPath;
    };
    bool statementsRan = false;
    std::optional<Failure> failure;
    std::vector<Rename> renames;
    QStringList filesToOpen;
};

/// Runs the statements that the change fires, inside the transaction of the save. One that fails is
/// undone alone and is the last; the record stays.
TriggerRun RunTriggers(const RecordChange& change);

/// After the commit: renames and opens files, tells what failed. True when rows on screen may be
/// old now.
bool FinishTriggers(const TriggerRun& run);
