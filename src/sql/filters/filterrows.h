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
    QString field = {};  ///< its caption or its name
    QString op = {};
    QString value = {};
    QString rightBracket = {};

    /// The stored form: fields divided by "|".
    static FilterRow FromText(const QString& text);
    QString ToText() const;
};

/// The stored form of all rows, divided by "~".
std::vector<FilterRow> FilterRowsFromText(const QString& text);
QString FilterRowsToText(const std::vector<FilterRow>& rows);

/// Which rows ask the field of the row before them for another value, joined by "И": no record can
/// meet both. Whoever typed that is asked whether he meant "ИЛИ".
std::vector<size_t> FindContradictions(const std::vector<FilterRow>& rows);

/// Gives the SQL of one row with its brackets.
using FilterRowToSql = std::function<QString(const FilterRow&)>;

/// The rows that are on, joined by their conjunctions; those without a condition are left out, and
/// so is a "Содержит" that waits for its text. An empty field is "ID". Nothing when the brackets of
/// all rows don't balance: such a text would reach into the conditions that it is joined with.
std::optional<QString> JoinFilterRows(const std::vector<FilterRow>& rows,
                                      const FilterRowToSql& toSql);

/// The rows that are on, as the assignments behind SET.
QString JoinAssignments(const std::vector<FilterRow>& rows, const FilterRowToSql& toSql);
