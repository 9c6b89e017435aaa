/*
 * Turns the rows of a table into the parts of a chart: the columns that can be drawn, their
 * numbers, the labels and the names of the records. Series, labels and names that are filled have
 * one entry per row, in row order, so an index means the same record in each.
 */
#include "export/writers/chartdata.h"

#include "db/queries/rowsource.h"
#include "db/tables/confidentialfield.h"
#include "sql/fieldtypes.h"
#include "util/text/lists.h"
#include "util/text/patterns.h"
#include "util/values/value.h"

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

std::vector<SourceColumn> VisibleInQueryOrder(const RowSource& rows) {
    std::vector<SourceColumn> columns = rows.VisibleColumns();
    std::ranges::sort(columns, {}, &SourceColumn::index);
    return columns;
}

// A value that does not convert, or is infinite or not a number, counts as 0, so that the chart
// gets finite numbers only.
double NumberOf(const QVariant& value, const SourceColumn& column) {
    if (column.type == Ado::Boolean)
        return value.toBool() ? 1 : 0;
    const double number = value.toDouble();
    return std::isfinite(number) ? number : 0;
}

}  // namespace

std::vector<SourceColumn> ChartableColumns(const RowSource& rows) {
    std::vector<SourceColumn> columns = VisibleInQueryOrder(rows);
    std::erase_if(columns, [](const SourceColumn& column) {
        return !IsNumericFieldType(column.type, {.booleans = true});
    });
    return columns;
}

// The first field whose name matches a pattern wins. Otherwise it is the last fractional column,
// or else the last whole one: ID, Rate, Weight and Count, with Rate and Weight fractional, give
// Weight.
QString GetGridNumericColumns(const RowSource& rows, bool caption) {
    QString fractional;
    QString whole;
    for (const SourceColumn& column : VisibleInQueryOrder(rows)) {
        const QString& name = caption ? column.caption : column.field;
        if (IsLikeAny(column.field, false, {u"*Amount*"_s, u"*Quant*"_s, u"*Price*"_s}))
            return name;
        if (IsIntegerFieldType(column.type))
            whole = name;
        else if (IsNumericFieldType(column.type))
            fractional = name;
    }
    return fractional.isEmpty() ? whole : fractional;
}

ChartData::Series ReadChartSeries(const RowSource& rows, const SourceColumn& column) {
    ChartData::Series series{column.caption, std::vector<double>(rows.RowCount())};
    for (qint64 row = 0; row < std::ssize(series.values); ++row)
        series.values[row] = NumberOf(rows.Value(row, column), column);
    return series;
}

QStringList ReadChartLabels(const RowSource& rows, const SourceColumn& column) {
    QStringList labels(rows.RowCount());
    for (qint64 row = 0; row < labels.size(); ++row) {
        const QVariant value = rows.Value(row, column);
        // A record without a value keeps an empty label, though its number in the series is 0.
        if (Values::HasValue(value))
            labels[row] = Values::NumberToText(NumberOf(value, column));
    }
    return labels;
}

QStringList ReadChartNames(const RowSource& rows) {
    constexpr qint64 mostRowsJudged = 500;
    std::vector<SourceColumn> columns = rows.VisibleColumns();
    std::erase_if(columns, [&rows](const SourceColumn& column) {
        return !IsTextFieldType(column.type) || IsMemoFieldType(column.type) ||
               IsConfidentialField(rows.Table(), column.field);
    });
    const auto read = [&rows](const SourceColumn& column, qint64 count) {
        QStringList texts;
        for (qint64 row = 0; row < count; ++row)
            texts += column.Text(rows.Value(row, column));
        return texts;
    };
    QList<QStringList> judged;
    // Only the first rows are read for the choice, and then the chosen column in full: of 2000
    // rows, 500 per column are judged. `judged` keeps the order of `columns`, so the index found
    // fits both.
    for (const SourceColumn& column : columns)
        judged += read(column, std::min(rows.RowCount(), mostRowsJudged));
    const qsizetype naming = FindNamingColumn(judged);
    return naming < 0 ? QStringList() : read(columns[naming], rows.RowCount());
}
