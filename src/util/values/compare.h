#pragma once

#include <QStringView>

#include <string>
#include <string_view>

/// The order of texts in the whole program, in SQL and in memory. Letter case does not count, also
/// for Cyrillic, and Ё is a letter of its own directly after Е.
namespace Values {

/// Returns -1, 0 or 1.
int compareText(QStringView left, QStringView right);
inline bool SameText(QStringView left, QStringView right) {
    return compareText(left, right) == 0;
}

/// Compares UTF-8 texts, as the database stores them, without allocating memory.
int compareText(std::string_view left, std::string_view right);

/// Appends a key to `key` whose bytes compare as `compareText` does. Sorting many rows by such keys
/// is faster than by `compareText`, which folds letter case at each comparison.
void AppendSortKey(std::string_view text, std::string& key);

}  // namespace Values
