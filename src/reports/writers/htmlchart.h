#pragma once

#include "reports/model/reporttable.h"

#include <QString>

// Bar charts drawn with table cells, so that a page needs no pictures or scripts. Each chart is a
// paragraph.

/// Returns a chart for each chart field, with a bar for each record.
QString GetRecordChartsHtml(const ReportTable& table);

/// Returns a chart for each subtotal field, with a bar for each group.
QString GetSubtotalChartsHtml(const ReportTable& table);
