#pragma once

#include "sql/filterrows.h"

/// The column in which a pick list is searched.
struct SearchedField {
    QString name;
    QString caption;
    int type = 0;  ///< ADO type; 0 when it isn't known
};

/// The condition that narrows a pick list to what was typed so far.
FilterRow QuickSearchRow(const SearchedField& field, const QString& typed);
