#pragma once

#include "db/queries/sort.h"
#include "reports/model/reportfieldlist.h"

#include <QStringList>

/// The choices of a report by field names instead of captions, without the fields that are hidden
/// from the signed-in user.
struct ReportPlan {
    /// Throws a ReportError when the source lacks a chosen field.
    static ReportPlan For(const ReportDefinition& report, const ReportFieldList& source);

    /// Returns the fields that the query must give, each once.
    QStringList NeededFields() const;

    /// In the order of the report, except that a shown group field comes first.
    QStringList shown = {};
    QString group = {};
    /// The order within a group. It does not hold the group field.
    Sort sort = {};
    QStringList subtotals = {};
    QStringList grandTotals = {};
    QStringList charts = {};
};
