#pragma once

#include "db/queries/sort.h"

#include <QString>

class TableSettings;

/// Which of them are asked for.
struct OfferedRows {
    QString condition = {};
    Sort sort = {};
    int most = 0;  ///< 0: all
};

/// What the cells of a column can be chosen from, as an administrator has set it for the field.
struct LookupSource {
    /// The field's own list, a value a line. What follows counts only without one.
    QString texts = {};
    /// The table or view whose rows are offered, or the query that stands in its place.
    QString table = {};
    QString query = {};
    /// What of a row goes into the cell. Empty: the first column that is shown.
    QString field = {};
    bool sorted = false;
    bool onlyListed = false;
    /// Several of the values can stand in one cell.
    bool multiple = false;

    bool operator==(const LookupSource&) const = default;
    /// Of a field of the table itself.
    static LookupSource Of(const QString& field, const TableSettings& settings);

    bool IsEmpty() const { return texts.isEmpty() && table.isEmpty() && query.isEmpty(); }
    /// Its rows need more than one column to be told apart.
    bool HasColumns() const;

    /// The table behind the rows.
    QString BaseName() const;

    /// The offered rows, without those that the user may not see.
    QString Sql(const OfferedRows& wanted) const;
};

/// The condition that a field's text is this one or begins so; letter case does not count.
QString TextCondition(const QString& field, const QString& text, bool beginning);
