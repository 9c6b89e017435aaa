/*
 * Turns the rows behind a placeholder into a Word table. Captions, records and totals all go
 * through one helper that makes a cell for each entry of `source.columns`, so the rows have equal
 * length and agree with the alignments. An entry without a column becomes an empty cell.
 */
#include "office/word/gridtable.h"

namespace {

Qt::Alignment AlignmentOf(const std::optional<SourceColumn>& column) {
    // An entry without a column still needs an alignment, to keep the list in step with the cells.
    if (!column || column->alignment == SourceColumn::Alignment::Left)
        return Qt::AlignLeft;
    return column->alignment == SourceColumn::Alignment::Right ? Qt::AlignRight : Qt::AlignHCenter;
}

}  // namespace

std::optional<WordTable> WriteGridToWordTable(const PlaceholderRows& source, WordTableRows extra) {
    const RowSource& rows = source.rows;
    const qint64 count = rows.RowCount();
    if (count == 0 || source.columns.empty())
        return {};
    const auto line = [&](const auto& textOf) {
        QStringList cells;
        for (const std::optional<SourceColumn>& column : source.columns)
            cells << (column ? textOf(*column) : QString());
        return cells;
    };

    WordTable table;
    for (const std::optional<SourceColumn>& column : source.columns)
        table.alignments.push_back(AlignmentOf(column));
    if (extra.captions)
        table.captions = line([](const SourceColumn& column) { return column.caption; });
    for (qint64 row = 0; row < count; ++row)
        table.rows.push_back(
            line([&](const SourceColumn& column) { return column.Text(rows.Value(row, column)); }));
    if (extra.totals && !rows.Totals().empty())
        table.totals = line([&](const SourceColumn& column) { return rows.FooterText(column); });
    // The source may have totals only in columns that are not in this table. The row would then be
    // blank, so it is dropped.
    if (table.totals.join(QString()).isEmpty())
        table.totals.clear();
    return table;
}
