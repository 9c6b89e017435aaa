#pragma once

#include "reports/model/reportdefinition.h"

#include <QString>
#include <QStringList>

#include <vector>

/// One column of a report's source.
struct ReportField {
    QString name;
    /// Unique within the list: a repeated caption gets a number, "Имя (2)".
    QString caption;
    int type = 0;  ///< The ADO type.
    QString format = {};
    QString mask = {};     ///< The edit mask.
    QString usualOp = {};  ///< The operator of a new filter.
    /// What stands for the column in a condition of the source's own statement.
    QString expression = {};
    /// The signed-in user may not see it. The designer leaves it out of its lists, but it stays in
    /// the definition for the other users.
    bool hidden = false;
    /// It is worked out from fields that the signed-in user may not see, so it has no value for
    /// him.
    bool withheld = false;

    bool IsNumeric() const;
};

/// The columns of a report's source in their order, without pictures and files.
struct ReportFieldList {
    /// Describes the source without running it. Throws a ReportError when the source is gone or is
    /// anything but one SELECT.
    static ReportFieldList For(const ReportDefinition& report);

    /// Returns null when no field has that caption.
    const ReportField* Find(const QString& caption) const;

    std::vector<ReportField> fields;
};

/// Sets the report up for a new source: all fields are shown and nothing else is chosen. Filter
/// rows stay.
void FillFieldLists(ReportDefinition& report, const ReportFieldList& source);

/// Follows a changed source: fields that are gone are dropped, and new ones are appended without a
/// tick. Order, ticks and filter rows stay. Returns whether anything has changed.
bool RefillFieldLists(ReportDefinition& report, const ReportFieldList& source);
