#pragma once

#include "reports/model/reportdefinition.h"
#include "reports/model/reporttable.h"

#include <QString>

/// Returns the template that the designer offers to start from.
QString GetDefaultReportTemplate();

/// Returns the page of a report with a template. A template with exactly one table row gets that
/// row once for each record. In any other, "<%TableContent%>" stands for the report's table. Names
/// in square brackets are filled by `HtmlFieldFiller`.
QString FillReportTemplate(const QString& pageTemplate, const ReportDefinition& report,
                           const ReportTable& table);
