/*
 * Turns a filter, which is a field, an operator and a typed value, into an SQL condition or an
 * assignment. ReadFilter splits the value into alternatives, TestValue chooses a reader by the ADO
 * type of the field, and FilterCondition writes the resulting FieldTest as SQL. Assignments go
 * through AssignedLiteral instead, which gives one literal and no test. A condition that can't be
 * read matches no row, so that a typing error doesn't show all of them.
 */
#include "sql/filters/filtercondition.h"

#include "sql/filters/datephrases.h"
#include "sql/filters/filteroperator.h"
#include "sql/filters/filtertail.h"
#include "sql/filters/texttest.h"
#include "sql/text/likewildcards.h"
#include "sql/text/sqlname.h"
#include "util/text/dates.h"
#include "util/text/literals.h"
#include "util/text/quote.h"
#include "util/values/format.h"
#include "util/values/typedtext.h"
#include "util/values/value.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Kind = FieldTest::Kind;

/// Returns the name in brackets, or an empty text when the table has no such column.
QString ColumnName(const FilterField& field) {
    const QString bare = RemoveEnclosing(field.name, u"[", u"]");
    // The callers take an empty name as a sign to return a text that matches nothing.
    return field.columns.contains(bare, Qt::CaseInsensitive) ? QuoteName(bare) : QString();
}

QString WithConstant(const QString& value, const FilterOptions& options) {
    if (!options.constant || !IsEnclosedOnce(value, u"<", u">"))
        return value;
    // The lookup gets the name without its angle brackets, and the whole value as well.
    return options.constant(value.sliced(1).chopped(1), value);
}

/// Reads "Да" and "Нет" in any letter case.
std::optional<bool> ReadYesNo(const QString& value) {
    for (const bool yes : {true, false}) {
        if (value.trimmed().compare(yes ? u"Да" : u"Нет", Qt::CaseInsensitive) == 0)
            return yes;
    }
    return {};
}

/// Also reads the numbers by which yes and no are stored.
std::optional<bool> ReadStoredYesNo(const QString& value) {
    if (QStringList{u"1"_s, u"-1"_s}.contains(value.trimmed()))
        return true;
    return value.trimmed() == u"0" ? std::optional(false) : ReadYesNo(value);
}

/// A bound may have decimals that the field hasn't. For money and whole numbers "1.500" is refused,
/// since it may be one and a half or fifteen hundred.
std::optional<double> ReadBound(const FilterField& field, const QString& value) {
    const bool hasDecimals = Ado::IsFractional(field.type) && field.type != Ado::Currency;
    // A percent format shows 1 as "100%", which tells it from the others without reading the
    // format itself.
    const bool isShare = Values::Format(1, field.format).contains(u'%');
    // The type is Double even for a whole number, since "> 2.5" is a sensible bound there. A
    // percent format is passed on for each type, because it changes what the typed number means.
    const Values::TypedValue typed = Values::ReadTyped(
        value,
        {.type = Ado::Double, .format = hasDecimals || isShare ? field.format : u"Currency"_s});
    return typed.problem.isEmpty() && Values::HasValue(typed.value)
               ? std::optional(typed.value.toDouble())
               : std::nullopt;
}

FieldTest TestYesNo(const FilterOperator& op, bool yes) {
    if (!yes)
        return FieldTest::Compare(op.sql, 0);
    // Yes is stored as -1 in a file and as 1 on a server.
    FieldTest test = FieldTest::Compare(op.sql, 1);
    // ABS makes 1 of both stored forms. No is 0 in both and needs none.
    test.subject = FieldTest::Subject::Absolute;
    return test;
}

FieldTest TestNumber(const FilterField& field, const FilterOperator& op, const QString& value) {
    if (value.isEmpty())
        return FieldTest::CompareWithNothing(op.sql);
    // A whole number may stand for yes or no, a price may not.
    if (const auto word = Ado::IsWhole(field.type) ? ReadYesNo(value) : std::nullopt)
        return TestYesNo(op, *word);
    // With a pattern operator "5%" means everything that begins with 5, so it must not be read as
    // a number first.
    const bool isPattern = op.TakesPattern() && value.contains(u'%');
    if (const auto number = isPattern ? std::nullopt : ReadBound(field, value))
        return FieldTest::Compare(op.sql, *number);
    // A text that is no number can still be a pattern for the digits. For "=" or "<" it has no
    // meaning.
    return op.IsLike() ? FieldTest::Compare(op.sql, value) : FieldTest{.kind = Kind::Unreadable};
}

FieldTest TestDate(const FilterField& field, const FilterOperator& op, const QString& value) {
    static const QRegularExpression goesOn(u" (AND|OR) "_s,
                                           QRegularExpression::CaseInsensitiveOption);
    // In "05.03.2005 AND [Dead] = 0" the date ends before " AND ", and the rest becomes the tail.
    // Without such a word the index is -1, for which left() returns the whole text, so the tail is
    // empty.
    const qsizetype end = value.indexOf(goesOn);
    const QString date = value.left(end);
    const QString tail = value.sliced(date.size());
    FieldTest test = BuildDatePhraseCondition(
        op, op.TakesPattern() ? ConvertLikeWildcards(date) : date, field.format);
    if (tail.isEmpty())
        return test;
    // The tail goes into the query as it was typed, so it has to pass the check against the
    // columns first. Otherwise the whole filter counts as unreadable, and not just its tail.
    if (test.kind == Kind::Nothing || !IsFilterTail(tail, field.columns))
        return {.kind = Kind::Unreadable};
    test.tail = tail;
    return test;
}

FieldTest TestValue(const FilterField& field, const FilterOperator& op, const QString& value) {
    if (Ado::IsDate(field.type))
        return TestDate(field, op, value);
    // Binary data can't be compared, so the filter adds no condition instead of matching nothing.
    if (field.type == Ado::LongVarBinary)
        return {};
    const QString sought = op.TakesPattern() ? ConvertLikeWildcards(value) : value;
    if (field.type == Ado::Boolean) {
        const std::optional<bool> yes = ReadStoredYesNo(value);
        // An empty value is unreadable here, since a yes/no field has no missing state to look
        // for.
        return yes ? TestYesNo(op, *yes) : FieldTest{.kind = Kind::Unreadable};
    }
    if (Ado::IsNumber(field.type))
        return TestNumber(field, op, sought);
    return TestText(op, sought, field.mask);
}

bool HoldsText(int type) {
    return Ado::IsText(type) || type == Ado::Unknown;
}

/// Returns null for a value that the field can't hold. Writing NULL instead would empty the field
/// in every row.
std::optional<QString> AssignedLiteral(const FilterField& field, const QString& value) {
    const int type = field.type;
    if (HoldsText(type))
        return QuoteValue(value);
    if (type == Ado::LongVarBinary)
        return {};
    // An empty value clears the field on purpose. A yes/no field becomes No, as it can't be empty.
    if (value.trimmed().isEmpty())
        return type == Ado::Boolean ? u"0"_s : u"NULL"_s;
    const std::optional<bool> word = ReadYesNo(value);
    // Besides the two words, everything that converts to a yes/no value is accepted, such as a
    // number.
    if (type == Ado::Boolean && !word && !Values::Convert(value, type))
        return {};
    Values::TypedValue assigned{.value = type == Ado::Boolean && word ? QVariant(*word) : value};
    // A phrase must stand for one moment. "Прошлая неделя" doesn't, so it leaves an invalid date,
    // which is refused below.
    if (Ado::IsDate(type) && DatePhraseFromText(value.trimmed()))
        assigned.value = ReadMoment(value).value_or(QDateTime());
    else if (type != Ado::Boolean)
        assigned =
            Values::ReadTyped(value, {.type = type, .format = field.format, .isSought = true});
    const QString literal = ToSqlLiteral(assigned.value, type, u"NULL");
    // Empty values have returned above, so NULL at this point means that the text could not be
    // read.
    return literal == u"NULL" || !assigned.problem.isEmpty() ? std::nullopt
                                                             : std::optional(literal);
}

}  // namespace

QStringList FilterAlternatives(const FilterField& field, const QString& value,
                               const FilterOptions& options) {
    // The constant is replaced before the search for ";", because its value may itself be a list.
    const QString sought = WithConstant(value, options);
    // The field "Ad" holds advertising texts, in which a ";" does not separate alternatives.
    if (!options.splitAlternatives || !sought.contains(u';') || field.name == u"Ad")
        return {sought};
    QStringList alternatives;
    // Each part may be a constant with its own list: if X stands for "b;c", then "a; <X>" gives a,
    // b and c.
    for (const QString& part : sought.split(u';'))
        alternatives += WithConstant(part.trimmed(), options).split(u';');
    // People put a blank behind each ";".
    for (QString& alternative : alternatives)
        alternative = alternative.trimmed();
    return alternatives;
}

FieldTest ReadFilter(const FilterField& field, const QString& op, const QString& value,
                     const FilterOptions& options) {
    const FilterOperator* found = FilterOperator::Find(op);
    if (!found)
        return {.kind = Kind::Unreadable};
    const QStringList alternatives = FilterAlternatives(field, value, options);
    // A single value skips the loop below, so an empty one still reaches TestValue, where it can
    // ask for missing values.
    if (alternatives.size() == 1)
        return TestValue(field, *found, alternatives.front());

    // "= a;b" is met by either value, while "<> a;b" must differ from both. Joined by OR, the
    // latter would hold for every value.
    FieldTest group{.kind = found->OneIsEnough() ? Kind::Any : Kind::All};
    for (const QString& alternative : alternatives) {
        // "полис;" asks for a word, and every text contains an empty one. Yes or no is never empty.
        if (alternative.isEmpty() && (found->IsLike() || field.type == Ado::Boolean))
            continue;
        FieldTest test = TestValue(field, *found, alternative);
        // A part without a condition would leave a gap between two ORs in the SQL.
        if (test.kind != Kind::Nothing)
            group.parts.push_back(std::move(test));
    }
    // If all alternatives were skipped, as for ";" with LIKE, the filter sets no condition. An
    // empty group would give "()".
    return group.parts.empty() ? FieldTest() : group;
}

QString FilterCondition(const FilterField& field, const QString& op, const QString& value,
                        const FilterOptions& options) {
    const QString name = ColumnName(field);
    if (name.isEmpty())
        return matchesNothing.toString();
    const FieldTest test = ReadFilter(field, op, value, options);
    const QString condition = test.Sql(Ado::IsDate(field.type) ? ToSqlName(name) : name);
    const FilterOperator* found = FilterOperator::Find(op);
    // An empty condition must stay empty, or the IIF below would have nothing to test.
    if (!options.isNegated || condition.isEmpty() || !found)
        return condition;
    // A joined record that is missing shows no tick, and a missing text an empty one.
    const bool holdsForNull = field.type == Ado::Boolean ? test.Matches(false)
                              : HoldsText(field.type)    ? test.Matches(Values::Null())
                                                         : found->IsNegative();
    // The result keeps the sense of the condition but is never Null, so a NOT around it reverses
    // it for every row. A condition that is Null takes the last value of IIF. In the first form
    // this is 1, and the row counts as found. In the second it is 0, and the row doesn't.
    return (holdsForNull ? u"IIF(NOT (%1), 0, 1) = 1"_s : u"IIF(%1, 1, 0) = 1"_s).arg(condition);
}

QString UnfitValueText(const QString& value, const QString& caption) {
    // Numbers and dates accept an empty value as a missing one, so the text for an empty value
    // speaks of yes and no.
    if (value.trimmed().isEmpty())
        return u"Для поля \"%1\" укажите \"Да\" или \"Нет\"! Проверьте фильтры."_s.arg(caption);
    // Both texts are inserted by one call. With two calls a "%2" inside the typed value would be
    // replaced by the caption.
    return u"Значение \"%1\" не подходит для поля \"%2\"! Проверьте фильтры."_s.arg(value, caption);
}

QString UnfitRuleText(const QString& field, const QString& op, const QString& value) {
    return u"Условие \"%1 %2 %3\" не удаётся прочитать. Проверьте, подходит ли значение к "
           u"типу поля."_s.arg(field, op, value);
}

std::optional<QString> FilterLiteral(const FilterField& field, const QString& value) {
    const bool isNumber = Ado::IsNumber(field.type) && !value.trimmed().isEmpty();
    // A number is read as a bound, which may have decimals that the field hasn't. Other types, and
    // an empty value, follow the rules for assignments.
    if (!isNumber)
        return AssignedLiteral(field, value);
    const std::optional<double> bound = ReadBound(field, value);
    return bound ? std::optional(ToSqlLiteral(*bound, Ado::Double)) : std::nullopt;
}

QString FilterAssignment(const FilterField& field, const QString& op, const QString& value,
                         const FilterOptions& options) {
    const QString name = ColumnName(field);
    const std::optional<QString> literal = AssignedLiteral(field, WithConstant(value, options));
    // The caller gets this text in place of an assignment, both for an unknown column and for a
    // value that doesn't fit.
    if (name.isEmpty() || !literal)
        return matchesNothing.toString();
    // Only texts can be extended: [Name] = [Name] & 'x'. In a field of another type the new value
    // replaces the old one.
    const bool appends = op.trimmed().startsWith(u"Добавить") && HoldsText(field.type);
    return name + u" = "_s + (appends ? name + u" & "_s : QString()) + *literal;
}

QString BracketedCondition(const QString& leftBracket, const QString& condition,
                           const QString& rightBracket) {
    // The brackets go with the condition, or a pair without content would remain.
    if (condition.isEmpty())
        return {};
    const auto isBracket = [](QChar character) {
        return character == u'(' || character == u')' || character.isSpace();
    };
    // Blanks and round brackets are all that may stand here. Their number isn't compared, so one
    // condition can open a group and a later one close it.
    if (!std::ranges::all_of(leftBracket + rightBracket, isBracket))
        return matchesNothing.toString();
    return leftBracket + condition + rightBracket;
}
