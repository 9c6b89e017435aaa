#pragma once

#include <QStringView>

#include <string>
#include <string_view>

/// Text order of the whole program, in SQL and in memory: letter case does not count, Cyrillic
/// included, and Ё is a letter of its own directly after Е.
namespace Values {

/// -1, 0 or 1.
int compareText(QStringView left, QStringView right);
inline bool SameText(QStringView left, QStringView right) {
    return compareText(left, right) == 0;
}

/// The same for UTF-8, as the database holds it. Allocates nothing.
int compareText(std::string_view left, std::string_view right);

/// Appends a key whose bytes compare as `compareText` does: made once a row, it sorts faster
/// than a comparison that folds each time.
void AppendSortKey(std::string_view text, std::string& key);

}  // namespace Values
