#pragma once

#include "sql/filters/fieldtest.h"

#include <QString>
#include <QStringList>

#include <functional>
#include <optional>

/// The field that a filter tests.
struct FilterField {
    QString name;
    int type = 0;         ///< ADO type
    QString format = {};  ///< the display format, if the table sets one
    QString mask = {};    ///< the edit mask, by which people may type a text in several spellings
    /// All columns of the table. A condition on any other name is refused.
    QStringList columns = {};
};

struct FilterOptions {
    /// Whether ";" separates alternatives in the value: "Ржев;Тверь".
    bool splitAlternatives = false;
    /// Returns the value of a constant, which filters write as "<Name>", or the default.
    std::function<QString(const QString& name, const QString& defaultValue)> constant = {};
    /// The condition will stand behind a NOT, so it must be true or false for a missing value too,
    /// which differs from all others and is neither less nor greater.
    bool isNegated = false;
};

/// A condition that matches no row. It replaces input that can't be read as a condition; tell a
/// person so with `UnfitValueText`.
inline constexpr QStringView matchesNothing = u"0 = 1";

/// Returns the SQL of one filter row, or an empty text when the row sets no condition. Whatever the
/// user typed is treated as data and can't change the rest of the statement.
QString FilterCondition(const FilterField& field, const QString& op, const QString& value,
                        const FilterOptions& options = {});

/// Returns the same condition in a form that can also be tested in memory. Does not check that the
/// table has the field.
FieldTest ReadFilter(const FilterField& field, const QString& op, const QString& value,
                     const FilterOptions& options = {});

/// Returns the values that a filter compares one by one, with its constants filled in. A ";"
/// separates them, in a constant too.
QStringList FilterAlternatives(const FilterField& field, const QString& value,
                               const FilterOptions& options);

/// Returns the message for a value that `ReadFilter` can't read.
QString UnfitValueText(const QString& value, const QString& caption);

/// Returns the message for such a value in a stored rule.
QString UnfitRuleText(const QString& field, const QString& op, const QString& value);

/// Returns the value as a literal that can be compared with the field, or null when the field can't
/// be compared with it.
std::optional<QString> FilterLiteral(const FilterField& field, const QString& value);

/// Returns one assignment for SET: [City] = 'Ржев', or [Notes] = [Notes] & 'x' when the operator is
/// "Добавить". Returns `matchesNothing`, with which an UPDATE fails, for a value that the field
/// can't hold.
QString FilterAssignment(const FilterField& field, const QString& op, const QString& value,
                         const FilterOptions& options = {});

/// Puts the condition between the brackets of its filter row. Returns an empty text for an empty
/// condition, and `matchesNothing` when the brackets contain anything but "(", ")" and blanks.
QString BracketedCondition(const QString& leftBracket, const QString& condition,
                           const QString& rightBracket);
