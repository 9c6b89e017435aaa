#pragma once

#include "reports/model/reportdefinition.h"
#include "reports/model/reporttable.h"

#include <QString>

/// Returns the style block of pages that have none of their own.
QString GetHtmlStyle();

/// Returns the page of a report without a template: title, filters, charts and table.
QString CreateChartHtmlPage(const ReportDefinition& report, const ReportTable& table);

/// Returns the paragraph that lists the filter rows, or an empty text when the report has none or
/// doesn't print them.
QString GetFiltersHtml(const ReportDefinition& report);

/// Returns the line under a table, with the number of records and the time.
QString GetRecordCountHtml(const ReportTable& table);
