#include "sql/server/meaning/operators.h"

#include "util/values/value.h"

#include <QStringList>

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
    // Under its other names the translation would make a number of the present moment.
    static const QStringList now = {u"Now"_s, u"Now()"_s, u"GETDATE()"_s};
    if (now.contains(left.sql, Qt::CaseInsensitive))
        left.sql = u"CURRENT_TIMESTAMP"_s;
    return {.type = Ado::Date, .form = Form::Operation};
}

Term Divide(Term& left, Term& right) {
    right = AsNumber(right);
    left = Ado::IsFractional(right.type) ? AsNumber(left) : AsFraction(left);
    right = AsDivisor(right);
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

Term Compare(Terms& terms) {
    const int type = terms.front().type;
    terms.front() = ComparedWith(terms.front(), terms.size() > 1 ? terms[1].type : type);
    for (size_t i = 1; i < terms.size(); ++i)
        terms[i] = ComparedWith(terms[i], type);
    return {.type = Ado::Boolean, .form = Form::Condition};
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
        return {u"POWER(%1, %2)"_s.arg(AsFraction(left).sql, AsNumber(right).sql), Ado::Double};
    if (op == u"MOD")
        return {u"(%1 % %2)"_s.arg(AsWhole(left).Enclosed(), AsDivisor(AsWhole(right)).Enclosed()),
                Ado::Integer};
    if (op == u"\\")
        return {u"CONVERT(INT, %1 / %2)"_s.arg(AsFraction(AsWhole(left)).sql,
                                               AsDivisor(AsWhole(right)).Enclosed()),
                Ado::Integer};
    left = AsNumber(left);
    right = AsNumber(right);
    const bool isKnown = left.type && right.type;
    const bool isFraction = Ado::IsFractional(left.type) || Ado::IsFractional(right.type);
    return {.type = isFraction ? Ado::Double
                    : isKnown  ? Ado::Integer
                               : Ado::Unknown,
            .form = Form::Operation};
}

}  // namespace ServerRules
