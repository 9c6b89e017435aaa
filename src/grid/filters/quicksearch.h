#pragma once

#include "sql/filters/filterrows.h"

/// The field in which a pick list is searched.
struct SearchedField {
    QString name;
    QString caption;
    int type = 0;  ///< The ADO type, or 0 when it is unknown.
};

/// Returns the filter that finds values beginning with `typed`, or dates from `typed` on.
FilterRow QuickSearchRow(const SearchedField& field, const QString& typed);
