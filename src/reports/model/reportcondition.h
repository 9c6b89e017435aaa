#pragma once

#include "reports/model/reportfieldlist.h"

#include <QString>

/// Where a condition will stand, which decides how it names the columns.
enum class ConditionPlace { InsideSource, AroundSource };

/// Returns the filter rows of a report as one condition, or an empty text when they ask nothing. A
/// row about a hidden field matches nothing. Throws a ReportError when a field is gone or the
/// brackets don't balance.
QString BuildReportCondition(const ReportDefinition& report, const ReportFieldList& source,
                             ConditionPlace place);
