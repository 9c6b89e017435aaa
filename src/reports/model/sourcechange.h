#pragma once

#include "reports/model/reportfieldlist.h"

/// The source to which a report's lists and filter rows belong.
struct ReportSource {
    /// Returns the report's source without its fields, which are not read yet.
    static ReportSource Of(const ReportDefinition& report);

    bool IsSameAs(const ReportSource& other) const;
    bool HasMarkers() const;

    bool isSql = false;
    /// The SQL text, or the name of the table or view.
    QString text = {};
    /// Has no fields when the source could not be read.
    ReportFieldList columns = {};
};

/// Fits the choices of a report to its new source. An edited SQL text, and a source that takes the
/// place of an unreadable one, keep the choices and filter rows of the fields that are still there.
/// Any other source starts afresh.
void FollowSourceChange(ReportDefinition& report, const ReportSource& before,
                        const ReportSource& now);

/// Leaves one filter row for each marker of the SQL text. Captions and values stay in their places.
void FitFiltersToMarkers(ReportDefinition& report);
