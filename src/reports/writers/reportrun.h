#pragma once

#include "reports/model/reportdefinition.h"

/// Completes the choices for a run: summed fields become shown, and a chart without a place goes to
/// the start. Throws a ReportError when something must be chosen first. The designer calls it
/// before `RunReport`, to show the changes or move the focus.
void PrepareReportRun(ReportDefinition& report, bool isNew);

/// Makes the page or workbook and opens it. With `showSql` the query is shown before it runs. Rows
/// that are being edited are saved first, so that they count; when one is refused, no report is
/// made. Returns false after telling the user what failed, and silently while another report is
/// running. It works on its own copy of the definition, so the designer may be closed meanwhile.
bool RunReport(ReportDefinition report, bool showSql = false);
