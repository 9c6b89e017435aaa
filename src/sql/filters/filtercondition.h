#pragma once

#include "sql/filters/fieldtest.h"

#include <QString>
#include <QStringList>

#include <functional>

/// The field that a filter tests, as its table knows it.
struct FilterField {
    QString name;
    int type = 0;         ///< ADO type
    QString format = {};  ///< how the table shows it, when that was set
    /// All columns of the table. No other name gets into a condition.
    QStringList columns = {};
};

struct FilterOptions {
    /// The value may hold alternatives: "Ржев;Тверь".
    bool splitAlternatives = false;
    /// The value of a constant that a filter names as "<Name>", or the default.
    std::function<QString(const QString& name, const QString& defaultValue)> constant = {};
    Engine engine = Engine::File;
};

/// Matches no row. What a user typed and nobody can read as a condition becomes this.
inline constexpr QStringView matchesNothing = u"0 = 1";

/// One row of a filter as SQL. Whatever was typed is data: it never changes what the rest of the
/// statement does. Empty when the row gives no condition.
QString FilterCondition(const FilterField& field, const QString& op, const QString& value,
                        const FilterOptions& options = {});

/// The same before it is written. Whether the table has the field is not asked.
FieldTest ReadFilter(const FilterField& field, const QString& op, const QString& value,
                     const FilterOptions& options = {});

/// One assignment behind SET: [City] = 'Ржев', or [Notes] = [Notes] & 'x' for a row that appends
/// ("Добавить"). A value that the field can't hold gives `matchesNothing`, which no UPDATE takes.
QString FilterAssignment(const FilterField& field, const QString& op, const QString& value,
                         const FilterOptions& options = {});

/// The condition between the brackets of its row, which may hold round brackets and blanks. A row
/// without a condition has no brackets either.
QString BracketedCondition(const QString& leftBracket, const QString& condition,
                           const QString& rightBracket);
