#pragma once

#include <QStringList>

#include <vector>

class RowSource;
struct SourceColumn;

/// All that a chart shows, whether on screen, on paper or in a workbook.
struct ChartData {
    /// The numbers are stored in the user's settings.
    enum class Kind { Bars, Lines, Areas, Steps, Pie };
    struct Series {
        QString name;
        /// One for each record; all series have equally many.
        std::vector<double> values;
    };

    QString title = {};
    std::vector<Series> series = {};
    /// One for each record, or none at all.
    QStringList labels = {};
    /// What the records are called, one for each, or none at all. Paper shows them, since nobody
    /// can look a bar up there.
    QStringList names = {};
    Kind kind = Kind::Bars;
    /// Draws with a slanted depth. Pies are always flat.
    bool deep = false;
    bool legend = true;

    qsizetype RecordCount() const { return series.empty() ? 0 : std::ssize(series[0].values); }
};

/// Returns the visible columns of numbers and yes/no values, in the order of the query.
std::vector<SourceColumn> ChartableColumns(const RowSource& rows);
/// Returns the field, or the caption, of the visible column that a chart should begin with: the
/// first that is named like an amount, else the last of fractions, else the last of whole numbers.
/// Returns an empty text when there is none.
QString GetGridNumericColumns(const RowSource& rows, bool caption);

/// Yes counts as 1; no and null count as 0.
ChartData::Series ReadChartSeries(const RowSource& rows, const SourceColumn& column);
/// Returns the column's values as texts, and an empty one for null.
QStringList ReadChartLabels(const RowSource& rows, const SourceColumn& column);
/// Returns the texts of the visible column that tells the records apart, or none without texts.
QStringList ReadChartNames(const RowSource& rows);
