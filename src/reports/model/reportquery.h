#pragma once

#include "reports/model/reportplan.h"

#include <QString>

/// The statement that gives a report's rows, under the rules of the signed-in user.
struct ReportQuery {
    /// A user's SQL text is kept, and the filters and the order are worked into it. One with filter
    /// markers only gets their values. Throws a ReportError when the filters are faulty.
    static ReportQuery For(const ReportDefinition& report, const ReportFieldList& source,
                           const ReportPlan& plan);

    QString sql;
    /// The order that the statement could not be given. Its rows must be sorted after reading.
    Sort pendingSort = {};
};
