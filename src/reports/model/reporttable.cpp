/*
 * Runs the query of a report and arranges its rows for output. The columns get the captions and
 * formats of the source, then the rows are sorted as far as the statement could not do it,
 * gathered into groups and summed. Rows are passed around as indexes into the `RowSource`, so
 * sorting and grouping never move the data. The order of the steps matters: grouping needs the
 * group column, and summing needs the groups.
 */
#include "reports/model/reporttable.h"

#include "reports/model/shownrounding.h"
#include "util/values/number.h"
#include "util/values/value.h"

#include <algorithm>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

/// Captions and formats are those of the source, which the rewritten statement no longer tells.
RowSource OpenRows(const QString& sql, const QString& table, const ReportFieldList& source) {
    SourceLayout layout = SourceLayout::For({}, sql);
    layout.table = table;
    std::vector<SourceColumn> columns;
    // Columns that the field list lacks or hides are dropped, so a star in the statement doesn't
    // let them through.
    for (SourceColumn column : layout.columns) {
        const auto field = std::ranges::find(source.fields, column.field, &ReportField::name);
        if (field == source.fields.end() || field->hidden)
            continue;
        column.caption = field->caption;
        column.SetFormat(field->format);
        columns.push_back(std::move(column));
    }
    layout.columns = std::move(columns);
    return {std::move(layout), sql};
}

// The order is that of `names`, not of the statement. Names without a column are skipped.
std::vector<SourceColumn> ColumnsNamed(const RowSource& rows, const QStringList& names) {
    std::vector<SourceColumn> columns;
    for (const QString& name : names) {
        const auto found = std::ranges::find(rows.Columns(), name, &SourceColumn::field);
        if (found != rows.Columns().end())
            columns.push_back(*found);
    }
    return columns;
}

std::vector<qint64> SortedRows(const RowSource& rows, const Sort& sort) {
    // With an empty sort the indexes stay 0, 1, 2 and so on, which keeps the order of the
    // statement.
    std::vector<qint64> order(rows.RowCount());
    std::iota(order.begin(), order.end(), 0);
    // A stable sort by each key, the least important one first.
    for (auto key = sort.rbegin(); key != sort.rend(); ++key) {
        const SourceColumn* column = rows.FindColumn(key->field);
        if (!column)
            continue;
        // The values are fetched once per row, and `order` holds row numbers that index this list
        // directly.
        QVariantList values;
        for (qint64 row = 0; row < rows.RowCount(); ++row)
            values += rows.Value(row, *column);
        std::ranges::stable_sort(order, [&](qint64 left, qint64 right) {
            // Values that can't be compared count as equal and keep their places. A descending key
            // turns the comparison round instead of reversing the list, so equal rows keep theirs
            // as well.
            const int comparison = Values::Compare(values.at(left), values.at(right)).value_or(0);
            return key->descending ? comparison > 0 : comparison < 0;
        });
    }
    return order;
}

/// Rows with the same text need not be neighbours: the text may be coarser than the value, and the
/// statement may have an order of its own. A group stands where its first row does.
std::vector<ReportGroup> GroupRows(const ReportTable& table, const std::vector<qint64>& order) {
    std::vector<ReportGroup> groups;
    // Holds positions instead of pointers, since `groups` moves its elements as it grows.
    QHash<QString, size_t> places;
    for (const qint64 row : order) {
        const QString text =
            table.groupColumn ? table.groupColumn->Text(table.rows.Value(row, *table.groupColumn))
                              : QString();
        auto place = places.constFind(text);
        // The texts A, B, A give the group A with rows 0 and 2, then B with row 1.
        if (place == places.cend()) {
            place = places.insert(text, groups.size());
            groups.push_back({text});
        }
        groups[*place].rows.push_back(row);
    }
    return groups;
}

void SumColumn(ReportTable& table, const SourceColumn& column, const ReportPlan& plan) {
    const bool hasSubtotal = plan.subtotals.contains(column.field);
    const bool hasGrandTotal = plan.grandTotals.contains(column.field);
    if (!hasSubtotal && !hasGrandTotal)
        return;
    const ShownRounding rounding(column.format);
    Values::CompensatedSum total;
    for (ReportGroup& group : table.groups) {
        Values::CompensatedSum subtotal;
        // With one decimal, 1.24 and 1.24 are added as 1.2 and 1.2 and give 2.4, not the 2.5 of
        // the unrounded sum. An empty value adds 0.
        for (const qint64 row : group.rows)
            subtotal.Add(rounding.Apply(table.rows.Value(row, column).toDouble()));
        total.Add(subtotal.Total());
        if (hasSubtotal)
            group.subtotals[column.field] = rounding.Apply(subtotal.Total());
    }
    // A table without rows still gets its grand total, which is then 0.
    if (hasGrandTotal)
        table.grandTotals[column.field] = rounding.Apply(total.Total());
}

}  // namespace

ReportTable ReportTable::Read(const ReportQuery& query, const ReportDefinition& report,
                              const ReportFieldList& source, const ReportPlan& plan) {
    const RowSource rows = OpenRows(query.sql, report.SourceName(), source);
    ReportTable table{.rows = rows,
                      .columns = ColumnsNamed(rows, plan.shown),
                      .subtotalColumns = ColumnsNamed(rows, plan.subtotals),
                      .chartColumns = ColumnsNamed(rows, plan.charts)};
    // An empty optional is what makes GroupRows put all rows into one group.
    if (const std::vector<SourceColumn> group = ColumnsNamed(rows, {plan.group}); !group.empty())
        table.groupColumn = group.front();
    table.groups = GroupRows(table, SortedRows(rows, query.pendingSort));
    // Only shown columns are summed. A total chosen for a field that isn't shown has no entry.
    for (const SourceColumn& column : table.columns)
        SumColumn(table, column, plan);
    for (const ReportField& field : source.fields) {
        if (field.withheld)
            table.withheld += field.name;
    }
    // Bars of nothing would look like zeros.
    std::erase_if(table.chartColumns, [&](const SourceColumn& column) {
        return table.withheld.contains(column.field);
    });
    return table;
}

ReportTable ReportTable::Plain(const RowSource& rows) {
    ReportTable table{.rows = rows, .columns = rows.VisibleColumns()};
    table.groups = GroupRows(table, SortedRows(rows, {}));
    return table;
}

// This can differ from the sorted order, because the rows of a group are brought together: A, B, A
// gives 0, 2, 1.
std::vector<qint64> ReportTable::OrderedRows() const {
    std::vector<qint64> order;
    for (const ReportGroup& group : groups)
        order.insert(order.end(), group.rows.begin(), group.rows.end());
    return order;
}

QString ReportTable::RefusalOf(const SourceColumn& column) const {
    return withheld.contains(column.field) ? u"нет доступа"_s : QString();
}

// The pointer leads into `columns` and holds only as long as that list is left alone. It is null
// when nothing but the group is shown.
const SourceColumn* ReportTable::LabelColumn() const {
    const auto found = std::ranges::find_if(columns, [this](const SourceColumn& column) {
        return !groupColumn || column.field != groupColumn->field;
    });
    return found == columns.end() ? nullptr : &*found;
}
