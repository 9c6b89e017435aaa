#pragma once

#include <QString>
#include <QStringList>

#include <vector>

struct StoredReport {
    /// The name of the setting that holds the report: "Report3".
    QString setting;
    /// Several reports may have the same title.
    QString title;
};

/// Returns the reports in the order of their numbers. Throws when they can't be read.
std::vector<StoredReport> GetStoredReports();

/// Returns whether the user may add, change and delete stored reports, which all users share.
bool MayChangeReports();

/// Deletes the reports in one transaction. Throws on failure, and unless `MayChangeReports`.
void DeleteReportSettings(const QStringList& settings);
