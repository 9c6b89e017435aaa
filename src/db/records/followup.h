#pragma once

#include "db/records/recordchange.h"
#include "db/records/triggers.h"

class TableSettings;

/// What followed the write of a record inside its transaction, and what is left to do after the
/// commit. Drop it when the transaction fails.
struct FollowUp {
    TriggerRun triggers;
    struct ChangedLink {
        QString table;
        QVariant key;
        QString field;
        QString oldPath;
        QString newPath;
    };
    /// The file links that got another path. The user is asked whether the files should follow.
    std::vector<ChangedLink> changedLinks;
    /// A value was added to a field's own list, so the table's settings must be read again.
    bool listsChanged = false;
    /// The proposed numbers that a colleague had used before the record was saved, each with its
    /// caption and the new number.
    QStringList renewedNumbers;
    /// The keys of the accounts that were added.
    std::vector<int> newAccounts;
    /// The names of the saved accounts that have no password.
    QStringList openAccounts;
    /// One sentence for the user about each history entry or list addition that was not written.
    QStringList failures;

    /// Adds the follow-up of another record of the same transaction, so that a failure that they
    /// share is reported once.
    void Append(const FollowUp& other);
};

/// Writes the history, adds typed values to their lists and runs the triggers. Call it inside the
/// transaction, when the record is written and `change` has its key. A step that fails does not
/// undo the record; `FinishFollowUp` reports it. Throws only for an account with which nobody, or
/// everybody, could administer the database.
FollowUp RunFollowUp(const RecordChange& change, const TableSettings& settings);

/// Shows a notice that names the renewed numbers, and returns false when there are none.
/// `FinishFollowUp` does so too, but whoever then reads the rows again covers it by his own status.
bool TellRenewedNumbers(const FollowUp& followUp);

/// Renames and opens files and shows what failed. Call it after the commit. A link whose file can't
/// be renamed gets its old path back. Returns true when that has happened or triggers have run, so
/// that rows on screen may be out of date.
bool FinishFollowUp(const FollowUp& followUp);
