#pragma once

#include "data/jet/resultcolumn.h"

#include <QString>

#include <vector>

/// The columns of a recordset, as every kind of rows tells them.
using RowColumns = std::vector<Jet::ResultColumn>;

/// By the name that the column shows, else by "table.field". Letter case does not count; -1 when
/// there is none.
int FindColumn(const RowColumns& columns, QStringView name);

struct SortKey {
    int column = 0;
    bool descending = false;
};

/// Reads "F ASC", "[F] DESC, G". An unknown name raises `NoField`.
std::vector<SortKey> ReadSort(const QString& text, const RowColumns& columns);
