/*
 * Builds SQLite expressions as text, each paired with its Jet type in a `Typed`, so that the next
 * operator can choose the conversions its operands need. Comparisons pass through
 * `BroughtTogether`, which brings both sides to one type. Arithmetic goes through `Number` or, for
 * differences with dates, `Converted`. Conditions carry the `truth` flag because SQLite yields 1
 * where Jet has -1, and `Converted` negates them once they are used as values. The SQL calls
 * functions named `jet_...`, which SQLite lacks by itself, so they must be registered on the
 * connection that runs it.
 */
#include "data/jet/typed.h"

#include <algorithm>

namespace Jet {

namespace {

constexpr int longTextSize = 536870910;

bool IsLongText(int type) {
    return type == Ado::LongVarChar || type == Ado::LongVarWChar;
}

/// Orders number types by their range. In sums, yes/no counts as a whole number.
int Width(int type) {
    // The ranks are positions in the table of `Widest`, so both must change together. Types not
    // listed, such as texts and dates, rank last and count as Double.
    switch (type) {
        case Ado::Boolean:
        case Ado::TinyInt:
        case Ado::SmallInt:
        case Ado::Integer:
            return 0;
        case Ado::BigInt:
            return 1;
        case Ado::Currency:
            return 2;
        case Ado::Decimal:
        case Ado::Numeric:
            return 3;
        default:
            return 4;
    }
}

bool CountsAsNumber(int type) {
    return Ado::IsNumber(type) || type == Ado::Boolean;
}

int Widest(int left, int right) {
    // A SmallInt (rank 0) and a Currency (rank 2) give `types[2]`, Currency. Two yes/no values
    // give Integer, since their sum can be -2.
    static constexpr int types[] = {Ado::Integer, Ado::BigInt, Ado::Currency, Ado::Decimal,
                                    Ado::Double};
    return types[std::max(Width(left), Width(right))];
}

QByteArray Call(QByteArrayView function, const QByteArray& argument) {
    return function.toByteArray() + '(' + argument + ')';
}

/// Both sides of a comparison, converted to one type.
struct Sides {
    QByteArray left;
    QByteArray right;
};

/// Returns the SQL of a value that is compared with a yes/no value. This is stored as -1 or 0, so
/// any other number becomes -1.
QByteArray AgainstYesNo(const Typed& other) {
    if (Ado::IsText(other.type))
        return Call("jet_boolean", other.sql);
    // The number 5 becomes `(-(5 <> 0))`, which is -1 and so equals yes. A column that holds 5 is
    // not changed and equals neither yes nor no.
    if (other.constant)
        return "(-(" + other.sql + " <> 0))";
    return Converted(other, other.type);
}

/// Converts a text that is compared with a number or a date to that type.
QByteArray ReadAs(const Typed& value, int other) {
    // Converting a value to its own type only changes a condition, whose 1 becomes -1.
    if (!Ado::IsText(value.type))
        return Converted(value, value.type);
    return Call(Ado::IsDate(other) ? "jet_date" : "jet_number", value.sql);
}

Sides BroughtTogether(const Typed& left, const Typed& right) {
    const bool leftText = Ado::IsText(left.type);
    const bool rightText = Ado::IsText(right.type);
    // One COLLATE is enough: SQLite applies it to the whole comparison, and that of the left side
    // comes first.
    if (leftText && rightText)
        return {Collated(left), right.sql};
    // Yes/no has to be tested before `ReadAs`, which would read a text as a number instead of as
    // yes or no.
    if (left.type == Ado::Boolean)
        return {Converted(left, left.type), AgainstYesNo(right)};
    if (right.type == Ado::Boolean)
        return {AgainstYesNo(left), Converted(right, right.type)};
    // A text that can't be read as the other side's type becomes Null and matches nothing.
    return {ReadAs(left, right.type), ReadAs(right, left.type)};
}

// The spaces are needed: 5 minus -1 without them would be `5--1`, and `--` starts a comment in
// SQL. Operators without a symbol here have their own SQL in `Calculate` or `Logical`.
QByteArrayView Symbol(Operator op) {
    switch (op) {
        case Operator::Equal:
            return " = ";
        case Operator::NotEqual:
            return " <> ";
        case Operator::Less:
            return " < ";
        case Operator::Greater:
            return " > ";
        case Operator::LessOrEqual:
            return " <= ";
        case Operator::GreaterOrEqual:
            return " >= ";
        case Operator::Add:
            return " + ";
        case Operator::Subtract:
            return " - ";
        case Operator::Multiply:
            return " * ";
        default:
            return {};
    }
}

/// Converts a value for + - * / and ^.
QByteArray Number(const Typed& value) {
    // A condition enters the sum as -1 or 0, so that (a = b) + 1 is 0 when a equals b.
    return Ado::IsText(value.type) ? Call("jet_number", value.sql) : Converted(value, value.type);
}

}  // namespace

// A size of 0 means the usual size of the type. The other fields keep their defaults, so the
// result doesn't count as a constant, a plain column or an indexed field.
Typed Typed::Calculated(QByteArray sql, int type, int size) {
    Typed typed;
    typed.sql = std::move(sql);
    typed.type = type;
    typed.size = size ? size : SizeOf(type);
    return typed;
}

// `sql` must yield SQLite's 1, 0 or Null. With any other number, the negation in `Converted` would
// not give -1 for yes.
Typed Typed::Condition(QByteArray sql) {
    Typed typed = Calculated(std::move(sql), Ado::Boolean);
    typed.truth = true;
    return typed;
}

int SizeOf(int type) {
    switch (type) {
        case Ado::Boolean:
        case Ado::SmallInt:
            return 2;
        case Ado::TinyInt:
            return 1;
        case Ado::Integer:
        case Ado::Single:
            return 4;
        case Ado::VarChar:
        case Ado::VarWChar:
            return 255;
        case Ado::LongVarChar:
        case Ado::LongVarWChar:
            return longTextSize;
        case Ado::LongVarBinary:
        case Ado::Unknown:
            return 0;
        default:
            return 8;
    }
}

// Here a condition stays as it is, without becoming -1, since SQLite can test it directly. Other
// numbers are compared with 0, so 5 and -1 are both true, and Null stays Null.
QByteArray Truth(const Typed& value) {
    if (Ado::IsText(value.type))
        return '(' + Call("jet_boolean", value.sql) + " <> 0)";
    return value.truth ? value.sql : '(' + value.sql + " <> 0)";
}

QByteArray Converted(const Typed& value, int type) {
    const bool fromText = Ado::IsText(value.type);
    // The negation comes before all returns, so that even a condition converted to Boolean, its
    // own type, changes from 1 to -1.
    const QByteArray sql = value.truth ? "(-(" + value.sql + "))" : value.sql;
    if (value.type == Ado::Unknown || value.type == type)
        return sql;
    // The type number goes along because the bare SQL value doesn't tell `jet_text` which Jet type
    // it has.
    if (Ado::IsText(type))
        return fromText ? sql : "jet_text(" + sql + ", " + QByteArray::number(value.type) + ')';
    if (Ado::IsDate(type))
        return fromText ? Call("jet_date", sql) : sql;
    if (type == Ado::Boolean)
        return fromText ? Call("jet_boolean", sql) : "(-(" + sql + " <> 0))";
    const QByteArray number = fromText ? Call("jet_number", sql) : sql;
    // A yes/no value is left out because it is already -1 or 0. A text is read as a number first
    // and then made whole, as in `jet_whole(jet_number(x))`.
    if (Ado::IsWhole(type) && !Ado::IsWhole(value.type) && value.type != Ado::Boolean)
        return Call("jet_whole", number);
    return type == Ado::Currency && !Ado::IsWhole(value.type) ? Call("jet_money", number) : number;
}

// Works through the values from left to right. Integer, Null, Double gives Double; Integer with
// VarWChar gives VarWChar, and a long text anywhere in a mixture makes it LongVarWChar. Equal
// types stay as they are, so only yes/no values give Boolean, not Integer. Without any typed value
// the result is `Unknown`.
int CommonType(const std::vector<Typed>& values) {
    int common = Ado::Unknown;
    for (const Typed& value : values) {
        const int type = value.type;
        if (type == Ado::Unknown || type == common)
            continue;
        if (common == Ado::Unknown)
            common = type;
        else if (CountsAsNumber(common) && CountsAsNumber(type))
            common = Widest(common, type);
        else
            common = IsLongText(common) || IsLongText(type) ? Ado::LongVarWChar : Ado::VarWChar;
    }
    return common;
}

QByteArray Collated(const Typed& value) {
    return Ado::IsText(value.type) ? value.sql + " COLLATE RUSSIAN" : Converted(value, value.type);
}

QByteArray SortKey(const Typed& value) {
    // An index has the right order already. Otherwise sorting by a key that is calculated once for
    // each row is faster than by the collation, which folds letter case at each comparison.
    if (!Ado::IsText(value.type) || value.indexed)
        return Collated(value);
    // The key has to sort as the collation does, or the order would depend on whether the field
    // has an index.
    return Call("jet_key", value.sql);
}

// An Integer column n compared with a text t gives `(n = jet_number(t))`. A Null on either side
// makes the result Null, not false.
Typed Compare(const Typed& left, Operator op, const Typed& right) {
    const Sides sides = BroughtTogether(left, right);
    return Typed::Condition('(' + sides.left + Symbol(op).toByteArray() + sides.right + ')');
}

Typed Like(const Typed& text, const Typed& pattern, bool negated) {
    return Typed::Condition((negated ? "(NOT jet_like(" : "(jet_like(") +
                            Converted(pattern, Ado::VarWChar) + ", " +
                            Converted(text, Ado::VarWChar) + "))");
}

Typed In(const Typed& value, const std::vector<Typed>& list, bool negated) {
    const bool text = Ado::IsText(value.type);
    // IN has one left side for all items. A text compared with a number would itself have to be
    // converted, but compared with another text it must not be. For a value that isn't text, only
    // the items are converted.
    const bool alike = std::all_of(list.begin(), list.end(), [&](const Typed& item) {
        return !text || Ado::IsText(item.type) || item.type == Ado::Unknown;
    });
    // For a text t and the list 1, 'a' this joins `jet_number(t) = 1` and `t COLLATE RUSSIAN =
    // 'a'` by OR.
    if (!alike) {
        std::vector<QByteArray> equal;
        for (const Typed& item : list)
            equal.push_back(Compare(value, Operator::Equal, item).sql);
        return Typed::Condition((negated ? "(NOT " : "(") + Balanced(equal, " OR ") + ')');
    }
    QByteArray items;
    for (const Typed& item : list) {
        if (!items.isEmpty())
            items += ", ";
        items += BroughtTogether(value, item).right;
    }
    // An empty list gets here too and gives `IN ()`, which SQLite accepts and which no value
    // fulfils.
    return Typed::Condition('(' + Collated(value) + (negated ? " NOT IN (" : " IN (") + items +
                            "))");
}

Typed InQuery(const Typed& value, const Typed& column, const QByteArray& query, bool negated) {
    const Sides sides = BroughtTogether(value, column);
    // Only a column that needs conversion is wrapped, as in `SELECT jet_number(c) FROM (...)`.
    // That works only if `column.sql` is the column's name in the result of `query`.
    const bool asIs = sides.right == column.sql;
    return Typed::Condition('(' + sides.left + (negated ? " NOT IN (" : " IN (") +
                            (asIs ? query : "SELECT " + sides.right + " FROM (" + query + ')') +
                            "))");
}

Typed Calculate(const Typed& left, Operator op, const Typed& right) {
    // NULL has the type of the other side.
    const auto textOrNull = [](int type) { return Ado::IsText(type) || type == Ado::Unknown; };
    // Adding the type numbers excludes NULL + NULL, which is no text. This relies on `Unknown`
    // being 0, as does `known` below.
    const bool texts = textOrNull(left.type) && textOrNull(right.type) && left.type + right.type;
    // `||` gives Null when either side is Null, unlike `Concat`, which reads Null as an empty
    // text.
    if (op == Operator::Add && texts)
        return Typed::Calculated(
            '(' + left.sql + " || " + right.sql + ')',
            IsLongText(left.type) || IsLongText(right.type) ? Ado::LongVarWChar : Ado::VarWChar);

    const bool leftDate = Ado::IsDate(left.type);
    const bool rightDate = Ado::IsDate(right.type);
    // In a difference with a date, a text is read as a date: [Seen] - '01.03.2025'.
    const bool difference = op == Operator::Subtract && (leftDate || rightDate);
    const QByteArray a =
        difference ? Converted(left, rightDate ? Ado::Date : left.type) : Number(left);
    const QByteArray b =
        difference ? Converted(right, leftDate ? Ado::Date : right.type) : Number(right);
    switch (op) {
        case Operator::Divide:
            // SQLite divides whole numbers without a remainder: 7 / 2 would be 3 instead of 3.5.
            return Typed::Calculated("(CAST(" + a + " AS REAL) / " + b + ')', Ado::Double);
        case Operator::IntegerDivide:
            return Typed::Calculated("jet_divide_whole(" + a + ", " + b + ')', Ado::Integer);
        case Operator::Mod:
            return Typed::Calculated("jet_mod(" + a + ", " + b + ')', Ado::Integer);
        case Operator::Power:
            return Typed::Calculated("jet_power(" + a + ", " + b + ')', Ado::Double);
        default:
            break;
    }

    const QByteArray sql = '(' + a + Symbol(op).toByteArray() + b + ')';
    // A date minus a date is a length of time, so it is a number. A date minus 1 is a date again
    // and takes the next branch, while a product with a date goes on to the number types.
    if (difference && leftDate && (rightDate || Ado::IsText(right.type)))
        return Typed::Calculated(sql, Ado::Double);
    if ((leftDate || rightDate) && op != Operator::Multiply)
        return Typed::Calculated(Call("jet_moment", sql), Ado::Date);
    // The result is Null anyway, but its column still needs a type. A text gives Double because it
    // would have been read as a number.
    if (left.type == Ado::Unknown || right.type == Ado::Unknown) {
        const int known = left.type ? left.type : right.type;
        return Typed::Calculated(sql, Ado::IsText(known) ? int(Ado::Double) : known);
    }
    const int type = Widest(left.type, right.type);
    // Currency has four decimals, but 1.0001 * 1.0001 has eight, so the result goes through
    // `jet_money`.
    return Typed::Calculated(type == Ado::Currency ? Call("jet_money", sql) : sql, type);
}

Typed Concat(const std::vector<Typed>& parts) {
    std::vector<QByteArray> texts;
    bool isLong = false;
    for (const Typed& part : parts) {
        // Null counts as an empty text, so 'a' & NULL is 'a'. This is why `nullWith` can be
        // `neverNull`.
        texts.push_back("IFNULL(" + Converted(part, Ado::VarWChar) + ", '')");
        isLong = isLong || IsLongText(part.type);
    }
    Typed joined =
        Typed::Calculated(Balanced(texts, " || "), isLong ? Ado::LongVarWChar : Ado::VarWChar);
    joined.nullWith = Typed::neverNull;
    return joined;
}

Typed Negative(const Typed& value) {
    // Minus yes is 1, which is no yes/no value, so the type becomes Integer.
    const int type = Ado::IsText(value.type)      ? int(Ado::Double)
                     : value.type == Ado::Boolean ? int(Ado::Integer)
                                                  : value.type;
    Typed negative = Typed::Calculated("(-(" + Number(value) + "))", type);
    // A negated number is still a number in the statement: -1 compared with a yes/no column has to
    // count as yes.
    negative.constant = value.constant;
    return negative;
}

// Not needs one side, Xor, Eqv and Imp need two, and And and Or take a list. `Truth` reduces each
// side to 1, 0 or Null, so that Xor and Eqv can compare them: 5 Xor 3 is false, since both are 1.
Typed Logical(Operator op, const std::vector<Typed>& sides) {
    std::vector<QByteArray> truths;
    for (const Typed& side : sides)
        truths.push_back(Truth(side));
    switch (op) {
        case Operator::Not:
            return Typed::Condition("(NOT " + truths[0] + ')');
        case Operator::And:
            return Typed::Condition(Balanced(truths, " AND "));
        case Operator::Or:
            return Typed::Condition(Balanced(truths, " OR "));
        case Operator::Xor:
            return Typed::Condition('(' + truths[0] + " <> " + truths[1] + ')');
        case Operator::Eqv:
            return Typed::Condition('(' + truths[0] + " = " + truths[1] + ')');
        default:  // Imp
            return Typed::Condition("((NOT " + truths[0] + ") OR " + truths[1] + ')');
    }
}

// Halves the range until one part is left: a, b, c becomes `(a OR (b OR c))`, and 1000 parts nest
// about 10 deep instead of 999. The order is kept, but the grouping is not, so `op` must be
// associative. A single part gets no brackets of its own.
QByteArray Balanced(const std::vector<QByteArray>& parts, QByteArrayView op) {
    const auto join = [&](const auto& self, size_t from, size_t to) -> QByteArray {
        if (to - from == 1)
            return parts[from];
        const size_t middle = from + (to - from) / 2;
        return '(' + self(self, from, middle) + op.toByteArray() + self(self, middle, to) + ')';
    };
    // An empty range must not reach `join`, which would halve it without end.
    return parts.empty() ? QByteArray("NULL") : join(join, 0, parts.size());
}

QByteArray QuotedName(const QString& name) {
    // SQLite has no escape for `]` inside brackets, so the name must not contain one.
    return '[' + name.toUtf8() + ']';
}

QByteArray QuotedText(const QString& text) {
    // O'Neil becomes `'O''Neil'`; a single quote would end the literal.
    return '\'' + text.toUtf8().replace('\'', "''") + '\'';
}

}  // namespace Jet
