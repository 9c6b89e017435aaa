#pragma once

#include "db/records/recorddeletion.h"

#include <QString>
#include <QStringList>

/// Records of a table that have the same values in some fields. A record in which one of these is
/// empty repeats no other: two patients without a telephone are not the same.
struct RepeatedRecords {
    enum class Keep { First, Last };

    QString table;
    QStringList fields;
    Keep keep = Keep::Last;
};

/// The deletion of all but one record of each group.
struct RepeatedDeletion {
    RecordDeletion records;
    /// How many others stay because rows elsewhere name them, as visits name their patient.
    int namedCount = 0;
};

/// Finds the records to delete, and changes nothing. Throws on failure, when a field is not stored
/// in the table itself, and for all but administrators, since it looks at records that rules may
/// hide or protect.
RepeatedDeletion FindRepeatedRecords(const RepeatedRecords& repeated);
