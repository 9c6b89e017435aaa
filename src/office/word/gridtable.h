#pragma once

#include "formats/word/wordcontent.h"
#include "office/templates/placeholders.h"

/// The rows that a table has besides its records.
struct WordTableRows {
    bool captions = false;
    /// Only where the table has totals.
    bool totals = false;
};

/// Returns the rows as a table for Word, each value as the grid shows it. Returns nothing when
/// there are no rows or no columns.
std::optional<WordTable> WriteGridToWordTable(const PlaceholderRows& source, WordTableRows extra);
