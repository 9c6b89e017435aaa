#pragma once

#include "data/jet/syntax.h"
#include "util/values/adotype.h"

#include <QByteArray>
#include <QString>

#include <vector>

/// Expressions in SQLite's SQL together with their types. There is a function for each operator and
/// conversion of Jet's SQL.
namespace Jet {

struct Typed {
    QByteArray sql;
    int type = Ado::Unknown;  ///< `Unknown` for NULL
    int size = 0;
    /// True when the result of `sql` is SQLite's 1 or 0. In Jet's SQL these are -1 and 0.
    bool truth = false;
    /// True for a number in the statement. Compared with a yes/no value, it counts as yes or no.
    bool constant = false;
    /// True for a plain column, which is Null by itself when an outer join finds no row.
    bool direct = false;
    int literal = -1;  ///< the number of a bound literal, or -1
    /// SQL that is Null exactly when `sql` is but faster to calculate, or `neverNull`. Empty when
    /// there is none. COUNT uses it, so that the values of a calculated column need not be
    /// calculated.
    QByteArray nullWith;
    static constexpr char neverNull[] = "1";

    // The table or alias to which a column belongs in the statement, and its name there.
    QString place;
    QString name;

    // The stored field, if the expression is one.
    QString table;
    QString field;
    int source = -1;
    bool counter = false;
    bool indexed = false;

    static Typed Calculated(QByteArray sql, int type, int size = 0);
    static Typed Condition(QByteArray sql);
};

/// Returns the size that a field or result of that type reports.
int SizeOf(int type);

/// Returns the SQL of a condition.
QByteArray Truth(const Typed& value);
/// Returns the SQL that converts the value to the form in which the file stores that type.
QByteArray Converted(const Typed& value, int type);
/// Returns a type that can hold all values: the widest for numbers, and text for a mixture. Null is
/// ignored.
int CommonType(const std::vector<Typed>& values);

/// Returns the SQL by which texts are compared and grouped.
QByteArray Collated(const Typed& value);
/// Returns the SQL by which rows are sorted.
QByteArray SortKey(const Typed& value);

Typed Compare(const Typed& left, Operator op, const Typed& right);
Typed Like(const Typed& text, const Typed& pattern, bool negated);
Typed In(const Typed& value, const std::vector<Typed>& list, bool negated);
/// `column` is the column that the query returns, with its name in the SQL of the query.
Typed InQuery(const Typed& value, const Typed& column, const QByteArray& query, bool negated);
Typed Calculate(const Typed& left, Operator op, const Typed& right);
Typed Concat(const std::vector<Typed>& parts);
Typed Negative(const Typed& value);
Typed Logical(Operator op, const std::vector<Typed>& sides);

/// Joins many parts by one operator as a balanced tree, since SQLite limits the depth of
/// expressions.
QByteArray Balanced(const std::vector<QByteArray>& parts, QByteArrayView op);

/// Returns the name of a table or column in brackets.
QByteArray QuotedName(const QString& name);
/// Returns the text as an SQL literal.
QByteArray QuotedText(const QString& text);

}  // namespace Jet
