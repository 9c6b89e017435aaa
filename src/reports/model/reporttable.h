#pragma once

#include "db/queries/rowsource.h"
#include "reports/model/reportquery.h"

#include <QHash>

#include <optional>
#include <vector>

/// Sums by field name. Each value was added as its format shows it.
using ReportSums = QHash<QString, double>;

struct ReportGroup {
    /// The group field's value as it is shown. Rows with the same text are one group.
    QString text = {};
    /// Rows of the table's `RowSource`, in the order of the report.
    std::vector<qint64> rows = {};
    ReportSums subtotals = {};
};

/// The rows of a report, grouped and summed: all that a writer needs.
struct ReportTable {
    /// Runs the query. Throws a DbError when it fails.
    static ReportTable Read(const ReportQuery& query, const ReportDefinition& report,
                            const ReportFieldList& source, const ReportPlan& plan);
    /// Returns the visible columns of any rows, without groups and sums.
    static ReportTable Plain(const RowSource& rows);

    /// Returns all rows in the order of the report.
    std::vector<qint64> OrderedRows() const;
    /// Returns what stands in place of the sum of a field that can't be summed for the user, or an
    /// empty text.
    QString RefusalOf(const SourceColumn& column) const;
    /// Returns what names a record in a chart: the first shown column besides the group, or null.
    const SourceColumn* LabelColumn() const;

    RowSource rows;
    /// The shown columns. When the group field is shown, it is the first of them.
    std::vector<SourceColumn> columns = {};
    std::optional<SourceColumn> groupColumn = {};
    std::vector<SourceColumn> subtotalColumns = {};
    std::vector<SourceColumn> chartColumns = {};
    /// Without a group field all rows are one group. Without rows there is none.
    std::vector<ReportGroup> groups = {};
    ReportSums grandTotals = {};
    /// The fields that can't be summed for the signed-in user.
    QStringList withheld = {};
};
