/*
 * Writes a condition as SQL and tests the same condition in memory. Sql and Matches go through the
 * same tree of parts, so a change to one needs its counterpart in the other: what SubjectSql does
 * to a field, Holds does to a value. An SQL comparison with Null finds no row, and Matches copies
 * this by asking for a value first.
 */
#include "sql/filters/fieldtest.h"

#include "sql/filters/dateliterals.h"
#include "util/text/literals.h"
#include "util/text/quote.h"
#include "util/values/format.h"
#include "util/values/like.h"
#include "util/values/value.h"

#include <QDateTime>
#include <QStringBuilder>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

QString Literal(const FieldTest& test) {
    if (test.value.typeId() == QMetaType::QString)
        return QuoteValue(test.value.toString());
    // Whatever is neither a text nor a date is written as a number.
    if (test.value.typeId() != QMetaType::QDateTime)
        return ToSqlLiteral(test.value, Ado::Double);
    return test.withTime ? ToSqlDateTimeLiteral(test.value, u'#', true)
                         : ToSqlDateLiteral(test.value);
}

}  // namespace

QString FieldTest::SubjectSql(const QString& field) const {
    switch (subject) {
        case Subject::Absolute:
            return u"ABS("_s + field + u')';
        case Subject::Format:
            return u"FORMAT("_s + field + u", "_s + QuoteValue(format) + u')';
        case Subject::Without: {
            QString sql = field;
            // The calls are nested, one for each character: two characters give
            // REPLACE(REPLACE(field, ..), ..).
            for (const QChar sign : without)
                sql = u"REPLACE("_s + sql + u", "_s + QuoteValue(sign) + u", '')"_s;
            return sql;
        }
        default:
            return field;
    }
}

// A missing value is the only one that is equal to nothing, and no value is less. So "<=" finds
// just the missing ones, ">" all others, ">=" every row, and "<" or an operator not listed here
// none.
FieldTest FieldTest::CompareWithNothing(QStringView op) {
    if (op == u"=" || op == u"<=")
        return {.kind = Kind::IsNull};
    if (op == u"<>" || op == u">")
        return {.kind = Kind::IsNotNull};
    return {.kind = op == u">=" ? Kind::Always : Kind::Never};
}

QString FieldTest::Sql(const QString& field) const {
    // The tail begins with its own AND or OR, so nothing is put between.
    return OwnSql(field) + tail;
}

QString FieldTest::OwnSql(const QString& field) const {
    QString sql;
    switch (kind) {
        case Kind::Nothing:
            return {};
        case Kind::Always:
            return u"TRUE"_s;
        case Kind::Never:
        case Kind::Unreadable:
            return u"0 = 1"_s;
        case Kind::IsNull:
            return field + u" IS NULL"_s;
        case Kind::IsNotNull:
            return field + u" IS NOT NULL"_s;
        case Kind::Compare:
            sql = SubjectSql(field) % u' ' % op % u' ' % Literal(*this);
            // For a column whose Null looks like an empty text, "<> 'x'" must find Null too, which
            // SQL alone would leave out. The brackets keep this OR apart from an AND beside the
            // condition.
            return HoldsForNull() ? QString(u'(' % sql % u" OR " % field % u" IS NULL)") : sql;
        default:
            break;
    }
    QStringList conditions;
    for (const FieldTest& part : parts)
        conditions += part.Sql(field);
    return (kind == Kind::NotAll ? u"NOT ("_s : u"("_s) +
           conditions.join(kind == Kind::Any ? u" OR "_s : u" AND "_s) + u')';
}

bool FieldTest::Matches(const QVariant& fieldValue) const {
    const auto matches = [&](const FieldTest& part) { return part.Matches(fieldValue); };
    // This also goes for a part, so one tail inside an All makes the whole group fail.
    if (!tail.isEmpty())
        return false;
    switch (kind) {
        case Kind::Nothing:
        case Kind::Always:
            return true;
        case Kind::Never:
        case Kind::Unreadable:
            return false;
        case Kind::IsNull:
            return !Values::HasValue(fieldValue);
        case Kind::IsNotNull:
            return Values::HasValue(fieldValue);
        case Kind::Compare:
            return Values::HasValue(fieldValue) ? Holds(fieldValue) : HoldsForNull();
        case Kind::All:
            return std::ranges::all_of(parts, matches);
        case Kind::NotAll:
            // In SQL the negation of a comparison with Null is again Null, so a missing value must
            // not pass here, although its parts fail.
            return Values::HasValue(fieldValue) && !std::ranges::all_of(parts, matches);
        case Kind::Any:
            return std::ranges::any_of(parts, matches);
    }
    return false;
}

bool FieldTest::IsReadable() const {
    // Conditions without parts depend on their kind alone, as a test of all of none is true.
    return kind != Kind::Unreadable && std::ranges::all_of(parts, &FieldTest::IsReadable);
}

bool FieldTest::HoldsForNull() const {
    // The rule is tried on an empty text, so "<> 'x'" holds for Null and "= 'x'" doesn't.
    return nullIsEmptyText && Holds(u""_s);
}

bool FieldTest::Holds(const QVariant& fieldValue) const {
    QVariant left = fieldValue;
    if (subject == Subject::Absolute)
        left = std::abs(Values::Convert(fieldValue, Ado::Double).value_or(0).toDouble());
    else if (subject == Subject::Format)
        left = Values::Format(fieldValue, format);
    else if (subject == Subject::Without)
        left =
            Values::ToText(fieldValue).removeIf([&](QChar sign) { return without.contains(sign); });

    if (op.endsWith(u"LIKE")) {
        const bool like = Values::LikePattern(Values::ToText(value)).Matches(Values::ToText(left));
        // The comparison turns the result around for "NOT LIKE" and leaves it for "LIKE".
        return like != op.startsWith(u"NOT");
    }
    // Compared with a yes/no value, any number except 0 means yes.
    const bool yesNo = left.typeId() == QMetaType::Bool;
    const std::optional<int> order =
        Values::Compare(left, yesNo ? Values::Convert(value, Ado::Boolean).value_or(value) : value);
    // The operator is read as a set of signs. "<=" holds for less and equal, "<>" for less and
    // greater. Values that can't be compared have no order and fail every operator, even "<>".
    return order && op.contains(*order < 0 ? u'<' : *order > 0 ? u'>' : u'=');
}
