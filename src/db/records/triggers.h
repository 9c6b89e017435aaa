#pragma once

#include "db/records/recordchange.h"

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

// Triggers are actions that an administrator has attached to a table: statements to run and files
// to open when this program adds or changes one of its records.

/// What the triggers of one save did, and what is left to do after the commit.
struct TriggerRun {
    /// Both texts are shown to the user, so they hold no confidential value.
    struct Failure {
        QString statement;
        QString reason;
    };
    /// A statement has changed a stored file name, and the file must follow.
    struct Rename {
        QString oldPath;
        QString newPath;
    };
    /// The stored table that each statement wrote; an empty text where it can't be told.
    QStringList writtenTables;
    std::optional<Failure> failure;
    std::vector<Rename> renames;
    QStringList filesToOpen;
};

/// Runs the statements that the change fires, inside the transaction of the save. When one fails,
/// it alone is undone and no further statement runs; the record stays.
TriggerRun RunTriggers(const RecordChange& change);

/// Renames and opens files and reports a failed statement. Call it after the commit. Returns true
/// when statements have run, so that rows on screen may be out of date.
bool FinishTriggers(const TriggerRun& run);
