#include "sql/server/meaning/operators.h"

#include "util/values/value.h"

#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace ServerRules {
namespace {

using Form = Term::Form;

bool IsDate(const Term& term) {
    return Ado::IsDate(term.type) || IsServerDate(term);
}

/// A file answers Null for a division by zero; the server would give up the whole query.
Term AsDivisor(Term term) {
    const bool isSafe =
        Values::IsNull(term.constant) || term.constant.toDouble() != 0 || term.IsCallOf(u"NULLIF");
    if (!isSafe) {
        term.sql = u"NULLIF(%1, 0)"_s.arg(term.sql);
        term.form = Form::Operand;
    }
    return term;
}

Term CalculateWithDate(QStringView op, Term& left, Term& right) {
    if (op == u"-" && IsDate(left) && (IsDate(right) || Ado::IsText(right.type)))
        return {
            u"(CONVERT(FLOAT, %1) - CONVERT(FLOAT, %2))"_s.arg(AsDate(left).sql, AsDate(right).sql),
            Ado::Double};
    for (Term* side : {&left, &right})
        *side = IsDate(*side) ? AsDate(*side) : AsNumber(*side);
    // Day 0 is another one on the server, so only the first may stay a date.
    if (IsDate(left) && IsDate(right))
        right = AsNumber(right);
    // Under its other names the translation would make a number of the present moment.
    static const QStringList now = {u"Now"_s, u"Now()"_s, u"GETDATE()"_s};
    if (now.contains(left.sql, Qt::CaseInsensitive))
        left.sql = u"CURRENT_TIMESTAMP"_s;
    return {.type = Ado::Date, .form = Form::Operation};
}

/// The server keeps yes as 1. That shows when it is asked what is less, or what equals a number.
bool ComparesYesWithNumbers(QStringView op, const Terms& terms) {
    const bool onlyTestsYes = op == u"=" || op == u"<>" || op == u"IN";
    return std::ranges::any_of(terms, [](const Term& term) { return term.type == Ado::Boolean; }) &&
           std::ranges::any_of(terms, [&](const Term& term) {
               return !onlyTestsYes || (Ado::IsNumber(term.type) && !term.constant.isValid());
           });
}

/// Returns the type that the server gives to a sum or a product.
int TypeOfResult(int left, int right) {
    if (!left || !right)
        return Ado::Unknown;
    for (const int type : {Ado::Double, Ado::Single, Ado::Numeric, Ado::Decimal, Ado::Currency}) {
        if (left == type || right == type)
            return type;
    }
    return Ado::Integer;
}

Term Divide(Term& left, Term& right) {
    right = AsNumber(right);
    left = right.type == Ado::Double ? AsNumber(left) : AsFloat(left);
    right = AsDivisor(right);
    // The server reads 100 / -2 * 5 as 100 / -(2 * 5).
    if (right.sql.startsWith(u'-'))
        right.sql = u'(' + right.sql + u')';
    return {.type = Ado::Double, .form = Form::Operation};
}

}  // namespace

Term Connect(QStringView op, Term& left, Term& right) {
    left = AsCondition(left);
    right = AsCondition(right);
    Term result{.type = Ado::Boolean, .form = Form::Condition};
    if (op == u"IMP")
        result.sql = u"(NOT (%1) OR (%2))"_s.arg(left.sql, right.sql);
    else if (op == u"XOR" || op == u"EQV")
        result.sql = AsValue(left).sql + (op == u"XOR" ? u" <> "_s : u" = "_s) + AsValue(right).sql;
    return result;
}

Term Compare(QStringView op, Terms& terms) {
    const Term result{.type = Ado::Boolean, .form = Form::Condition};
    if (ComparesYesWithNumbers(op, terms)) {
        for (Term& term : terms)
            term = AsNumber(Ado::IsNumber(term.type) && term.constant.isValid() ? AsYesNo(term)
                                                                                : term);
        return result;
    }
    const int type = terms.front().type;
    terms.front() = ComparedWith(terms.front(), terms.size() > 1 ? terms[1].type : type);
    for (size_t i = 1; i < terms.size(); ++i)
        terms[i] = ComparedWith(terms[i], type);
    return result;
}

Term Concatenate(Terms& parts) {
    // Unlike "+", CONCAT takes Null for an empty text, and it writes whole numbers by itself.
    QStringList texts;
    for (const Term& part : parts)
        texts << (Ado::IsWhole(part.type) ? part : AsText(part)).sql;
    return {u"CONCAT(%1)"_s.arg(texts.join(u", ")), Ado::VarWChar};
}

Term Calculate(QStringView op, Term& left, Term& right) {
    if ((op == u"+" || op == u"-") && (IsDate(left) || IsDate(right)) &&
        !(op == u"+" && Ado::IsText(left.type) && Ado::IsText(right.type)))
        return CalculateWithDate(op, left, right);
    const auto mayBeText = [](const Term& term) { return Ado::IsText(term.type) || !term.type; };
    if (op == u"+" && mayBeText(left) && mayBeText(right))
        return {.type = left.type ? left.type : right.type, .form = Form::Operation};
    if (op == u"/")
        return Divide(left, right);
    if (op == u"^")
        return {u"POWER(%1, %2)"_s.arg(AsFloat(left).sql, AsNumber(right).sql), Ado::Double};
    if (op == u"MOD")
        return {u"(%1 % %2)"_s.arg(AsWhole(left).Enclosed(), AsDivisor(AsWhole(right)).Enclosed()),
                Ado::Integer};
    if (op == u"\\")
        return {u"CONVERT(INT, %1 / %2)"_s.arg(AsFloat(AsWhole(left)).sql,
                                               AsDivisor(AsWhole(right)).Enclosed()),
                Ado::Integer};
    left = AsNumber(left);
    right = AsNumber(right);
    return {.type = TypeOfResult(left.type, right.type), .form = Form::Operation};
}

}  // namespace ServerRules
