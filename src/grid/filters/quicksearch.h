#pragma once

#include "sql/filters/filterrows.h"

/// The field in which a pick list is searched.
struct SearchedField {
    QString name;
    QString caption;
    int type = 0;  ///< The ADO type, or 0 when it is unknown.
    QString mask = {};
};

/// Returns the filter that finds values beginning with `typed`, or dates from `typed` on. A number
/// with a mask, such as a telephone's, is found by any of its digits.
FilterRow QuickSearchRow(const SearchedField& field, const QString& typed);

/// Returns the filter that finds the text of a cell in the column with that caption.
FilterRow CellTextRow(const QString& caption, const QString& text);
