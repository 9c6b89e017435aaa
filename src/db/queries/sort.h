#pragma once

#include <QString>

#include <vector>

struct SortField {
    QString field;
    bool descending = false;

    bool operator==(const SortField&) const = default;
};
/// The first field decides first.
using Sort = std::vector<SortField>;

/// Headings show the order of three sort levels. A stored sort may have more.
constexpr size_t markedSortLevels = 3;

/// Reads a stored sort: "FullNameCalc, ExamDate DESC". Names may stand in brackets, ASC may be
/// written, and "1" means the first column.
Sort SortFromText(const QString& text);
QString SortToText(const Sort& sort);

/// Returns the sort without the fields that are hidden from the user: their order would tell of
/// their values.
Sort WithoutHiddenFields(Sort sort, const QString& table);

/// Returns the sort after a click on a field's heading: by that field alone, reversed when it was
/// in the sort already.
Sort SortByField(const Sort& present, const QString& field);
/// Returns the sort after a click that adds a level, up to three, or reverses one that is there.
/// `isFirst` is set for the first click of a series, which replaces a sort by a single field.
Sort AddSortLevel(const Sort& present, const QString& field, bool isFirst);
