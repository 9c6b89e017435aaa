#pragma once

#include <QString>

#include <vector>

struct SortField {
    QString field;
    bool descending = false;

    bool operator==(const SortField&) const = default;
};
/// The first one counts most.
using Sort = std::vector<SortField>;

/// Headings show the order of three sort levels. A stored sort may have more.
constexpr size_t markedSortLevels = 3;

/// As it is stored: "FullNameCalc, ExamDate DESC". Names may stand in brackets, ASC may be written;
/// "1" is the first column.
Sort SortFromText(const QString& text);
QString SortToText(const Sort& sort);

// What a click on the heading of a field makes of a sort.

/// That field alone, turned when it was in the sort.
Sort SortByField(const Sort& present, const QString& field);
/// The next of up to three levels, or one of them turned. `isFirst`: the other levels were not
/// clicked for this sort, and one that stands alone gives way.
Sort AddSortLevel(const Sort& present, const QString& field, bool isFirst);
