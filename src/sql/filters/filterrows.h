#pragma once

#include <QString>

#include <functional>
#include <optional>
#include <vector>

/// One row of a grid's filter bar, as the user filled it in.
struct FilterRow {
    QString id = {};
    bool turnOn = true;
    QString conjunction = {};  ///< "И", "ИЛИ" or "И НЕ"
    QString leftBracket = {};
    QString field = {};  ///< the field's caption or its name
    QString op = {};
    QString value = {};
    QString rightBracket = {};
    /// Set by `JoinFilterRows`: the row is joined by "И НЕ", or stands in the brackets of such a
    /// row.
    bool isNegated = false;

    /// Reads the stored form, in which "|" separates the fields.
    static FilterRow FromText(const QString& text);
    QString ToText() const;
    /// Returns whether the row looks for a part of a text, and that part has not been typed yet.
    bool IsEmptySearch() const;
};

/// Reads the stored form of all rows, which are separated by "~".
std::vector<FilterRow> FilterRowsFromText(const QString& text);
QString FilterRowsToText(const std::vector<FilterRow>& rows);

/// Returns the indexes of rows that are joined by "И" and compare the same field as the row before
/// them, but with another value. No record can match both, so the user is asked whether he meant
/// "ИЛИ".
std::vector<size_t> FindContradictions(const std::vector<FilterRow>& rows);

/// Returns the SQL of one row with its brackets.
using FilterRowToSql = std::function<QString(const FilterRow&)>;

/// Joins the rows that are switched on by their conjunctions. Leaves out rows without a condition
/// and, if all are joined by "И", those like "Содержит" whose text is still empty. An empty field
/// stands for "ID". Returns null when the brackets don't balance, since such a text could change
/// the conditions around it.
std::optional<QString> JoinFilterRows(const std::vector<FilterRow>& rows,
                                      const FilterRowToSql& toSql);

/// Returns the assignments for SET of the rows that are switched on.
QString JoinAssignments(const std::vector<FilterRow>& rows, const FilterRowToSql& toSql);
