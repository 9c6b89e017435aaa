#pragma once

#include <QString>

#include <vector>

class GridControl;

struct SortField {
    QString field;
    bool descending = false;

    bool operator==(const SortField&) const = default;
};
/// The first one counts most.
using Sort = std::vector<SortField>;

/// As it is stored: "FullNameCalc, ExamDate DESC". Names may stand in brackets, ASC may be written.
Sort SortFromText(const QString& text);

/// Marks the headings of the columns that the rows are sorted by.
void ShowSort(GridControl& grid, const Sort& sort);
