#include "sql/filters/filtercondition.h"

#include "sql/filters/datephrases.h"
#include "sql/filters/filteroperator.h"
#include "sql/filters/filtertail.h"
#include "sql/text/likewildcards.h"
#include "sql/text/sqlname.h"
#include "util/text/dates.h"
#include "util/text/literals.h"
#include "util/text/quote.h"
#include "util/values/number.h"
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
    return field.columns.contains(bare, Qt::CaseInsensitive) ? QuoteName(bare) : QString();
}

QString WithConstant(const QString& value, const FilterOptions& options) {
    if (!options.constant || !IsEnclosedOnce(value, u"<", u">"))
        return value;
    return options.constant(value.sliced(1).chopped(1), value);
}

FieldTest TestText(const FilterOperator& op, const QString& value) {
    return FieldTest::Compare(
        op.sql, (op.anyBefore ? u"%"_s : QString()) + value + (op.anyBehind ? u"%"_s : QString()));
}

/// Stored filters hold plain numbers; a person types "1 500,00р." and "35%" too. A bound may have
/// decimals that the field hasn't.
std::optional<double> ReadBound(const FilterField& field, const QString& value) {
    if (const std::optional<double> number = Values::ReadNumber(value))
        return number;
    const Values::TypedValue typed =
        Values::ReadTyped(value, {.type = Ado::Double, .format = field.format});
    return typed.problem.isEmpty() ? std::optional(typed.value.toDouble()) : std::nullopt;
}

FieldTest TestNumber(const FilterField& field, const FilterOperator& op, const QString& value) {
    if (value.isEmpty())
        return FieldTest::CompareWithNothing(op.sql);
    if (value == u"Да") {
        // Yes is stored as -1 in a file and as 1 on a server.
        FieldTest test = FieldTest::Compare(op.sql, 1);
        test.subject = FieldTest::Subject::Absolute;
        return test;
    }
    if (value == u"Нет")
        return FieldTest::Compare(op.sql, 0);
    if (const std::optional<double> number = ReadBound(field, value))
        return FieldTest::Compare(op.sql, *number);
    return op.IsLike() ? FieldTest::Compare(op.sql, value) : FieldTest{.kind = Kind::Never};
}

FieldTest TestDate(const FilterField& field, const FilterOperator& op, const QString& value) {
    static const QRegularExpression goesOn(u" (AND|OR) "_s,
                                           QRegularExpression::CaseInsensitiveOption);
    const qsizetype end = value.indexOf(goesOn);
    const QString date = value.left(end);
    const QString tail = value.sliced(date.size());
    FieldTest test = BuildDatePhraseCondition(
        op, op.TakesPattern() ? ConvertLikeWildcards(date) : date, field.format);
    if (tail.isEmpty())
        return test;
    if (test.kind == Kind::Nothing || !IsFilterTail(tail, field.columns))
        return {.kind = Kind::Never};
    test.tail = tail;
    return test;
}

FieldTest TestValue(const FilterField& field, const FilterOperator& op, const QString& value) {
    if (Ado::IsDate(field.type))
        return TestDate(field, op, value);
    if (field.type == Ado::LongVarBinary)
        return {};
    const QString sought = op.TakesPattern() ? ConvertLikeWildcards(value) : value;
    return Ado::IsNumber(field.type) || field.type == Ado::Boolean ? TestNumber(field, op, sought)
                                                                   : TestText(op, sought);
}

/// Splits the value at ";". A constant in it can contain several alternatives too.
QStringList Alternatives(const QString& value, const FilterOptions& options) {
    QStringList alternatives;
    for (const QString& part : value.split(u';'))
        alternatives += WithConstant(part, options).split(u';');
    return alternatives;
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
    if (value.trimmed().isEmpty())
        return type == Ado::Boolean ? u"0"_s : u"NULL"_s;
    const bool isWord = value == u"Да" || value == u"Нет";
    if (type == Ado::Boolean && !isWord && !Values::Convert(value, type))
        return {};
    Values::TypedValue assigned{.value = value};
    if (Ado::IsDate(type) && DatePhraseFromText(value.trimmed()))
        assigned.value = ReadMoment(value).value_or(QDateTime());
    else if (type != Ado::Boolean)
        assigned = Values::ReadTyped(value, {.type = type, .format = field.format});
    const QString literal = ToSqlLiteral(assigned.value, type, u"NULL");
    return literal == u"NULL" || !assigned.problem.isEmpty() ? std::nullopt
                                                             : std::optional(literal);
}

}  // namespace

FieldTest ReadFilter(const FilterField& field, const QString& op, const QString& value,
                     const FilterOptions& options) {
    const FilterOperator* found = FilterOperator::Find(op);
    if (!found)
        return {.kind = Kind::Never};
    const QString sought = WithConstant(value, options);
    // The field "Ad" holds advertising texts, in which a ";" does not separate alternatives.
    if (!options.splitAlternatives || !sought.contains(u';') || field.name == u"Ad")
        return TestValue(field, *found, sought);

    FieldTest group{.kind = found->OneIsEnough() ? Kind::Any : Kind::All};
    for (const QString& alternative : Alternatives(sought, options)) {
        FieldTest test = TestValue(field, *found, alternative);
        if (test.kind != Kind::Nothing)
            group.parts.push_back(std::move(test));
    }
    return group.parts.empty() ? FieldTest() : group;
}

QString FilterCondition(const FilterField& field, const QString& op, const QString& value,
                        const FilterOptions& options) {
    const QString name = ColumnName(field);
    if (name.isEmpty())
        return matchesNothing.toString();
    return ReadFilter(field, op, value, options)
        .Sql(Ado::IsDate(field.type) ? ToSqlName(name) : name);
}

QString FilterAssignment(const FilterField& field, const QString& op, const QString& value,
                         const FilterOptions& options) {
    const QString name = ColumnName(field);
    const std::optional<QString> literal = AssignedLiteral(field, WithConstant(value, options));
    if (name.isEmpty() || !literal)
        return matchesNothing.toString();
    const bool appends = op.trimmed().startsWith(u"Добавить") && HoldsText(field.type);
    return name + u" = "_s + (appends ? name + u" & "_s : QString()) + *literal;
}

QString BracketedCondition(const QString& leftBracket, const QString& condition,
                           const QString& rightBracket) {
    if (condition.isEmpty())
        return {};
    const auto isBracket = [](QChar character) {
        return character == u'(' || character == u')' || character.isSpace();
    };
    if (!std::ranges::all_of(leftBracket + rightBracket, isBracket))
        return matchesNothing.toString();
    return leftBracket + condition + rightBracket;
}
