/*
 * Finds the source keys that follow a row's own columns, and tells which columns are pictures from
 * a source table.
 */
#include "data/rows/queryreader.h"

#include "util/values/adotype.h"

std::optional<qint64> QueryReader::SourceKey(const PackedRow& row, int source) const {
    // With 5 columns, the key of source 1 is in cell 6.
    const int cell = int(Columns().size()) + source;
    return row.IsNull(cell) ? std::nullopt : std::optional(row.Whole(cell));
}

bool QueryReader::IsPicture(int column) const {
    const Jet::ResultColumn& field = Columns()[column];
    return field.type == Ado::LongVarBinary && field.source >= 0;
}
