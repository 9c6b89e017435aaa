#pragma once

#include "data/jet/syntax.h"
#include "util/values/adotype.h"

#include <QByteArray>
#include <QString>

#include <vector>

/// Expressions in SQLite's text together with the type that they give: each operator and
/// conversion of the dialect is one function here.
namespace Jet {

struct Typed {
    QByteArray sql;
    int type = Ado::Unknown;  ///< Unknown: the word NULL
    int size = 0;
    /// `sql` gives SQLite's 1 and 0; a value of the dialect is -1 and 0.
    bool truth = false;
    /// A number written in the statement: a yes/no value compares with it as with yes or no.
    bool constant = false;
    /// A plain column: Null by itself where an outer join found no row.
    bool direct = false;
    int literal = -1;  ///< a bound literal and nothing else
    /// A cheaper text that is Null exactly when `sql` is, or `neverNull`. Empty when none is known.
    /// COUNT uses it, so that a calculated column is counted without being calculated.
    QByteArray nullWith;
    static constexpr char neverNull[] = "1";

    // The table or alias that a column was found under, and its name there.
    QString place;
    QString name;

    // Where a plain field comes from.
    QString table;
    QString field;
    int source = -1;
    bool counter = false;
    bool indexed = false;

    static Typed Calculated(QByteArray sql, int type, int size = 0);
    static Typed Condition(QByteArray sql);
};

/// What a field or result of that type tells as its size.
int SizeOf(int type);

/// The text of a condition.
QByteArray Truth(const Typed& value);
/// The text of a value in the form that the type has in the file.
QByteArray Converted(const Typed& value, int type);
/// The type that can hold them all: Null left out, of numbers the widest, of a mixture text.
int CommonType(const std::vector<Typed>& values);

/// The text that texts are compared, grouped and told apart by.
QByteArray Collated(const Typed& value);
/// The text that rows are sorted by.
QByteArray SortKey(const Typed& value);

Typed Compare(const Typed& left, Operator op, const Typed& right);
Typed Like(const Typed& text, const Typed& pattern, bool negated);
Typed In(const Typed& value, const std::vector<Typed>& list, bool negated);
/// `column`: what the query gives, under its name in the query's text.
Typed InQuery(const Typed& value, const Typed& column, const QByteArray& query, bool negated);
Typed Calculate(const Typed& left, Operator op, const Typed& right);
Typed Concat(const std::vector<Typed>& parts);
Typed Negative(const Typed& value);
Typed Logical(Operator op, const std::vector<Typed>& sides);

/// Many parts under one operator, as a balanced tree: SQLite bears no deep one.
QByteArray Balanced(const std::vector<QByteArray>& parts, QByteArrayView op);

}  // namespace Jet
