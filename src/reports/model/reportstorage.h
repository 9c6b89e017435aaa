#pragma once

#include "reports/model/reportdefinition.h"

#include <QString>

// Stored reports are the settings "Report1", "Report2" and so on. These functions throw a
// ReportError for what the user can put right, and a DbError for the rest. Those that save refuse
// everybody but administrators.

/// Returns a stored report with HTML as its output. When the columns of its source have changed,
/// its lists follow them and are stored again. When the source can't be read, they stay.
ReportDefinition LoadReport(const QString& setting);

/// Throws unless the report has a title and a source that can be read.
void CheckReportForSaving(const ReportDefinition& report);

/// Checks the report and stores it under the next free number. Returns the name of its setting.
/// Refuses a title that another report has.
QString SaveNewReport(const ReportDefinition& report);

/// Checks the report and replaces the stored one. A new title also goes into the users' stored
/// menus.
void SaveReport(const QString& setting, const ReportDefinition& report);
