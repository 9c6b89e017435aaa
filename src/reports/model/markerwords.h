#pragma once

#include "sql/text/sqltext.h"

#include <optional>

/// A marker as a word of its own, which SQL reads as the name of a field.
struct MarkerWord {
    size_t number = 0;
    /// It was written inside a text, as in '%<FILTER1>%', where nothing may stand for it.
    bool isInText = false;

    static std::optional<MarkerWord> At(const SqlText& text, size_t index);
};

/// Returns the statement with a word for each marker, so that its tokens can be read: '<FILTER1>%'
/// becomes a marker & '%', and #<FILTER1> 12:00# a marker + #12:00#. Markers in names stay.
QString WithMarkerWords(const QString& sql);

/// Returns the text with NULL for each marker's word, or 1 where only a number can stand.
QString WithoutMarkerWords(const QString& text);
