#pragma once

#include "db/records/followup.h"
#include "db/records/newrecord.h"

#include <optional>
#include <utility>
#include <vector>

/// Values by the names that their fields have in the table or view. A text is converted to the
/// field's type as if it had been typed; a picture is a `QByteArray`; a password is given plain.
using FieldValues = std::vector<std::pair<QString, QVariant>>;

struct SaveResult {
    /// The record's key as it is stored now. Null when a new record had no value at all, not even a
    /// default, and so was not added.
    QVariant key;
    FollowUp followUp;
};

/// A save that may have succeeded, since nobody knows what became of its commit.
struct UnansweredSave {
    qint64 commit = 0;  ///< For `Backend::WasStored`.
    FieldValues values;
    SaveResult result;
};

struct SaveOptions {
    /// Values that the program puts in, such as a formula's result or a sub-table's link field.
    /// They are not tested against the right of their field. The user's values take precedence.
    FieldValues automatic = {};
    /// For a new record of a sub-table: it is refused when its parent is gone.
    std::optional<ParentLink> parent = {};
    /// The form from which default formulas read the new record. Without one they read the values.
    const RecordView* view = nullptr;
    /// What the user saw in the fields that he changed. If another user has changed one of them
    /// since, the save throws with a text that tells the stored value, which then stands here too.
    FieldValues* seen = nullptr;
    /// Is set when the commit gets no answer. A form that can save the same record again asks what
    /// has become of it first.
    std::optional<UnansweredSave>* unanswered = nullptr;
};

/// Saves one record of a table or view with its history, list additions and triggers, then renames
/// and opens files and reports what of these failed. `key` is a value of `KeyFieldOf`; without one
/// a record is added, and the fields that are not given get their defaults.
///
/// Only the given fields are written, and always to the base table, so the view need not be
/// updatable. Throws, with nothing written, when the user lacks a right, when the key meets no
/// record or several, when a value does not fit, or when a field is calculated or belongs to a
/// looked-up record (give the foreign key instead).
SaveResult SaveRecord(const QString& table, const QVariant& key, const FieldValues& values,
                      const SaveOptions& options = {});

/// Does the same inside the caller's transaction, but shows nothing and touches no file: pass the
/// follow-up to `FinishFollowUp` after the commit. A failure undoes only this record.
[[nodiscard]] SaveResult WriteRecord(const QString& table, const QVariant& key,
                                     const FieldValues& values, const SaveOptions& options = {});
