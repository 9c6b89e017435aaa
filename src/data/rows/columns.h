#pragma once

#include "data/jet/resultcolumn.h"

#include <QString>

#include <vector>

/// The columns of a recordset or of any other list of rows.
using RowColumns = std::vector<Jet::ResultColumn>;

/// Finds a column by its name, or else by "table.field". Ignores letter case. Returns -1 when there
/// is none.
int FindColumn(const RowColumns& columns, QStringView name);

struct SortKey {
    int column = 0;
    bool descending = false;
};

/// Reads an order such as "F ASC" or "[F] DESC, G". Throws `NoField` for an unknown name.
std::vector<SortKey> ReadSort(const QString& text, const RowColumns& columns);
