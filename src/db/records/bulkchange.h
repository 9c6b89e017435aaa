#pragma once

#include <QString>
#include <QVariant>

#include <functional>

struct BulkResult {
    /// Records that held the value already are in neither count.
    int changed = 0;
    /// Records that the user may not change, or that are gone.
    int skipped = 0;
};

/// Sets a yes/no field in the records with these values of `KeyFieldOf`, with their history and SQL
/// triggers, in one transaction. Throws, with nothing written, when the user may not change the
/// field or a write fails. `progress` is given the percentage done and must not let events run.
BulkResult TickRecords(const QString& table, const QString& field, const QVariantList& keys,
                       bool value, const std::function<void(int percent)>& progress = {});
