#pragma once

#include "db/records/recordchange.h"

#include <QString>

struct UpdateHistoryRecord {
    QString table;
    QString field;
    QString oldValue;
    QString newValue;
    QVariant key = {};  ///< A whole number or Null.
    int userId = 1;
};
/// Writes one row, also while the history is off, and cuts long texts to the size of their columns.
/// Throws when it fails.
void AddUpdateHistoryRecord(const UpdateHistoryRecord& record);

/// Writes one row for a new record, or one for each changed field; nothing while the history is
/// off. Of a confidential field it records only that it changed. Throws when it fails.
void WriteUpdateHistory(const RecordChange& change);
