#pragma once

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

/// Deletes all but one record of each group and returns how many were deleted. Throws on failure,
/// and for all but administrators, since it looks at records that rules may hide or protect.
int DeleteRepeatedRecords(const RepeatedRecords& repeated);
