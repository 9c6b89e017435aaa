#pragma once

#include <QString>

namespace Jet {
struct Query;
}

/// The Jet text of one SELECT without groups or UNION, cut at its clauses.
struct SelectParts {
    QString top;  ///< "TOP n", or empty.
    QString items;
    /// These begin with their keywords. A missing one is empty.
    QString from;
    QString where;
    QString orderBy;

    static SelectParts Cut(const QString& sql);

    /// Returns whether WHERE or ORDER BY may mean an item, by its alias or its number.
    bool RefersToItems(const Jet::Query& query) const;
};
