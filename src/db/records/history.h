#pragma once

#include "db/records/recordchange.h"

#include <QString>

struct UpdateHistoryRecord {
    QString table;
    QString field;
    QString oldValue;
    QString newValue;
    qint64 key = 0;
    int userId = 1;
};
/// Always writes; long texts are cut to what the table holds. False when it failed.
bool AddUpdateHistoryRecord(const UpdateHistoryRecord& record);

/// One row for each changed field, or one for a new record. Nothing while the history is off.
bool WriteUpdateHistory(const RecordChange& change);
