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

/// Deletes the reports in one transaction. Throws on failure, and for a guest.
void DeleteReportSettings(const QStringList& settings);
