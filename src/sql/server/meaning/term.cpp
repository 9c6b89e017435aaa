/*
 * Converts SQL expressions between numbers, dates, texts and yes or no, so that the server gives
 * the values a file would. A literal carries its value in `constant`, so it can be converted here
 * and written anew by LiteralFor, while other expressions get SQL put round them by Wrapped. The
 * conversions to a single type build on one another: AsWhole goes through AsNumber and Rounded,
 * for example. ComparedWith, StoredAs and Unify pick among them by the type that is wanted.
 */
#include "sql/server/meaning/term.h"

#include "sql/filters/dateliterals.h"
#include "util/values/number.h"
#include "util/values/value.h"

#include <QLocale>
#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace ServerRules {
namespace {

using Form = Term::Form;

constexpr int yesNo = Ado::Boolean;

/// Returns the term put into `pattern` in the place of %1.
Term Wrapped(const Term& term, QStringView pattern, int type) {
    // The result loses the constant and counts as an operand. A pattern with an operator outside a
    // call therefore needs its own parentheses, or the caller must set the form.
    return {.sql = pattern.arg(term.sql), .type = type, .range = term.range};
}

Term LiteralFor(const Term& term, const QVariant& value) {
    Term literal{.sql = u"NULL"_s, .constant = value, .range = term.range};
    if (value.typeId() == QMetaType::QDateTime) {
        literal.sql = ToSqlDateTimeLiteral(value, u'#', true);
        literal.type = Ado::Date;
    } else if (value.typeId() == QMetaType::Bool) {
        literal.sql = value.toBool() ? u"1"_s : u"0"_s;
        literal.type = Ado::Boolean;
    } else if (Values::HasValue(value)) {
        literal.sql = QString::number(value.toDouble(), 'g', QLocale::FloatingPointShortest);
        // The type follows from the digits written: 3 is an Integer, 1.5 a Numeric and 1e+20 a
        // Double. A Null never gets here and keeps the unknown type.
        literal.type = literal.sql.contains(u'e')   ? Ado::Double
                       : literal.sql.contains(u'.') ? Ado::Numeric
                                                    : Ado::Integer;
    }
    return literal;
}

bool IsTextLiteral(const Term& term) {
    return term.constant.typeId() == QMetaType::QString;
}

/// Reads a literal here, since the server knows neither "5.3.2024" nor "1,5" nor "Да".
std::optional<Term> ReadLiteralAs(const Term& literal, int type) {
    if (Ado::IsDate(type) && IsServerDate(literal))
        return literal;
    // Numbers of any type are read as Double, and LiteralFor then finds the narrower type, so
    // "1,5" becomes 1.5 of type Numeric.
    const int readAs = Ado::IsNumber(type) ? Ado::Double : Ado::IsDate(type) ? Ado::Date : type;
    const std::optional<QVariant> value = Values::Convert(literal.constant, readAs);
    return value ? std::optional(LiteralFor(literal, *value)) : std::nullopt;
}

// An unreadable literal becomes NULL, just as TRY_CAST does with an unreadable field.
Term ReadLiteralOrNull(const Term& literal, int type) {
    return ReadLiteralAs(literal, type).value_or(LiteralFor(literal, Values::Null()));
}

bool IsReadFromText(int type) {
    return Ado::IsNumber(type) || Ado::IsDate(type) || type == Ado::Boolean;
}

/// A bare 1 would be a number when the result is translated again.
Term AsBit(const Term& term) {
    return term.constant.isValid() ? Wrapped(term, u"CONVERT(BIT, %1)", yesNo) : AsValue(term);
}

int CommonType(int one, int other) {
    // Picks the known type of the two, which relies on Unknown being the lowest number. After that
    // a text outranks a date, and a date outranks a number.
    if (one == Ado::Unknown || other == Ado::Unknown || one == other)
        return std::max(one, other);
    if (Ado::IsText(one) || Ado::IsText(other))
        return Ado::VarWChar;
    if (Ado::IsDate(one) || Ado::IsDate(other))
        return Ado::Date;
    return Ado::IsFractional(one) || Ado::IsFractional(other) ? Ado::Double : Ado::Integer;
}

}  // namespace

QString Term::Enclosed() const {
    return form == Form::Operand ? sql : u'(' + sql + u')';
}

bool Term::IsCallOf(QStringView function) const {
    // An operation such as "Format(a) + 1" begins like a call but is none as a whole. The
    // parenthesis in the comparison keeps longer function names from matching.
    return form != Form::Operation &&
           sql.startsWith(function.toString() + u'(', Qt::CaseInsensitive);
}

Term AsCondition(const Term& term) {
    if (term.form == Form::Condition || term.form == Form::Unread)
        return term;
    // A literal True or False keeps its SQL and its constant; only the form changes.
    const bool isTruthValue = term.constant.typeId() == QMetaType::Bool;
    Term condition =
        isTruthValue ? term
                     : Wrapped(Ado::IsText(term.type) ? AsYesNo(term) : term, u"%1 <> 0", yesNo);
    condition.form = Form::Condition;
    return condition;
}

Term AsValue(const Term& term) {
    // A condition that is unknown because of a Null falls to ELSE, so this BIT is 0 and never
    // Null.
    return term.form == Form::Condition
               ? Wrapped(term, u"CONVERT(BIT, CASE WHEN %1 THEN 1 ELSE 0 END)", yesNo)
               : term;
}

Term AsYesNo(const Term& term) {
    if (IsTextLiteral(term))
        return ReadLiteralOrNull(term, yesNo);
    // The words become digits first, then AsNumber makes a Double, with which the outer call ends
    // in CONVERT(BIT). So 'Да' gives 1, '2,5' gives 1, and 'abc' gives Null.
    if (Ado::IsText(term.type))
        return AsYesNo(AsNumber(Wrapped(term,
                                        u"CASE WHEN %1 IN ('Да', 'True') THEN '1' "
                                        u"WHEN %1 IN ('Нет', 'False') THEN '0' ELSE %1 END",
                                        Ado::VarWChar)));
    if (!Ado::IsNumber(term.type))
        return AsValue(term);
    return Values::HasValue(term.constant) ? LiteralFor(term, term.constant.toDouble() != 0)
                                           : Wrapped(term, u"CONVERT(BIT, %1)", yesNo);
}

Term ChooseByYesNo(const Term& term, QStringView yes, QStringView no) {
    // The arguments are filled in together, so a %1 inside one of them survives until Wrapped puts
    // the term there.
    const QString texts = u"CASE %1 '%2' %3 '%4' END"_s;
    return term.form == Form::Condition
               ? Wrapped(term, texts.arg(u"WHEN %1 THEN", yes, u"ELSE", no), Ado::VarWChar)
               : Wrapped(AsYesNo(term), texts.arg(u"%1 WHEN 1 THEN", yes, u"WHEN 0 THEN", no),
                         Ado::VarWChar);
}

Term AsText(const Term& term) {
    // Midnight is dropped: 5 March 2024 gives '05.03.2024', and half past two that afternoon
    // '05.03.2024 14:30:00'.
    if (Ado::IsDate(term.type))
        return Wrapped(AsDate(term),
                       u"REPLACE(CONVERT(VARCHAR(10), %1, 104) + ' ' + "
                       u"CONVERT(VARCHAR(8), %1, 108), ' 00:00:00', '')",
                       Ado::VarWChar);
    // The server writes at most fifteen digits of a number, as a file does.
    if (Ado::IsFractional(term.type))
        return Wrapped(term, u"FORMAT(%1, '0.####################', 'ru-RU')", Ado::VarWChar);
    if (term.type == yesNo)
        return ChooseByYesNo(term, u"True", u"False");
    if (Ado::IsWhole(term.type) || Values::IsNull(term.constant))
        return Wrapped(term, u"CONVERT(VARCHAR, %1)", Ado::VarWChar);
    return term;
}

Term AsNumber(const Term& term) {
    if (IsTextLiteral(term))
        return ReadLiteralOrNull(term, Ado::Double);
    // Blanks go and the comma becomes a point, so '1 234,5' is read as 1234.5. NULLIF is needed
    // because the server would cast an empty text to 0.
    if (Ado::IsText(term.type))
        return Wrapped(term,
                       u"TRY_CAST(NULLIF(REPLACE(REPLACE(%1, ' ', ''), ',', '.'), '') AS FLOAT)",
                       Ado::Double);
    // The server counts its days from 1 January 1900, two days later than a file.
    if (Ado::IsDate(term.type))
        return Wrapped(AsDate(term), u"(CONVERT(FLOAT, %1) + 2)", Ado::Double);
    if (term.type != yesNo)
        return term;
    if (term.constant.isValid())
        return LiteralFor(term, term.constant.toBool() ? -1 : 0);
    // The server has no minus for a BIT, hence the INT. As an operation the result gets
    // parentheses from Enclosed, since a second minus directly before it would begin a comment.
    Term number = Wrapped(AsValue(term), u"-CONVERT(INT, %1)", Ado::Integer);
    number.form = Form::Operation;
    return number;
}

Term Rounded(const Term& number, int decimals) {
    if (Ado::IsWhole(number.type))
        return number;
    if (Values::HasValue(number.constant))
        return LiteralFor(number, Values::Round(number.constant.toDouble(), decimals));
    // So great a number has no room for a fraction, and adding to it rounds as a file does.
    constexpr QStringView toWhole = u"(%1 + 6755399441055744E0 - 6755399441055744E0)";
    // Floats of this size lie 1 apart, and a tie goes to the even one: 2.5 becomes 2 and 3.5
    // becomes 4.
    if (decimals == 0)
        return Wrapped(AsFloat(number), toWhole, Ado::Double);
    // The multiplication may spoil a half, which ROUND mends: 1.015 * 100 is less than 101.5.
    const QString shift = u'1' + QString(decimals, u'0');
    // Having no type, this term is sure to be converted by AsFloat. With two decimals 1.015 goes
    // to 101.5, then to 102, and comes back as 1.02.
    const Term shifted{u"ROUND(%1 * %2, 6, 0)"_s.arg(number.Enclosed(), shift)};
    return {.sql = u"(%1 / %2)"_s.arg(toWhole.arg(AsFloat(shifted).sql), shift),
            .type = Ado::Double,
            .range = number.range};
}

Term AsWhole(const Term& term) {
    const Term number = AsNumber(term);
    if (!Ado::IsFractional(number.type))
        return number;
    const Term rounded = Rounded(number, 0);
    // A rounded literal is already written without a fraction, but the SQL for a field still
    // yields a FLOAT.
    return number.constant.isValid() ? rounded
                                     : Wrapped(rounded, u"CONVERT(INT, %1)", Ado::Integer);
}

Term AsFloat(const Term& term) {
    const Term number = AsNumber(term);
    return number.type == Ado::Double || number.type == Ado::Single
               ? number
               : Wrapped(number, u"CONVERT(FLOAT, %1)", Ado::Double);
}

Term AsDate(const Term& term) {
    // ComparedWith reads a text literal itself and calls AsDate only for other texts, so the two
    // cannot call each other endlessly.
    if (IsTextLiteral(term) || term.constant.typeId() == QMetaType::QDateTime)
        return Wrapped(ComparedWith(term, Ado::Date), u"CONVERT(DATETIME, %1)", Ado::Date);
    if (Ado::IsText(term.type))
        return Wrapped(term, u"TRY_CONVERT(DATETIME, NULLIF(%1, ''), 104)", Ado::Date);
    // Undoes the shift of two days that AsNumber adds.
    if (Ado::IsNumber(term.type))
        return Wrapped(term, u"CONVERT(DATETIME, %1 - 2)", Ado::Date);
    return term;
}

Term ComparedWith(const Term& term, int type) {
    // An unreadable literal becomes NULL, so the comparison holds for no row.
    if (IsTextLiteral(term) && IsReadFromText(type))
        return ReadLiteralOrNull(term, type);
    if (Ado::IsText(term.type) && Ado::IsNumber(type))
        return AsNumber(term);
    if (Ado::IsText(term.type) && Ado::IsDate(type))
        return AsDate(term);
    // Any number but 0 means yes, which is 1 on the server.
    return type == yesNo && term.constant.isValid() ? AsYesNo(term) : AsValue(term);
}

Term StoredAs(const Term& term, int type) {
    // The server would store an empty text as 0 or as the year 1900.
    if (IsTextLiteral(term) && IsReadFromText(type))
        return term.constant.toString().isEmpty() && type != Ado::Boolean
                   ? LiteralFor(term, Values::Null())
                   : ReadLiteralAs(term, type).value_or(term);
    // Whole numbers are not listed, as the server writes them the same way.
    if (Ado::IsText(type) &&
        (Ado::IsDate(term.type) || Ado::IsFractional(term.type) || term.type == yesNo))
        return AsText(term);
    // These fields hold no Null.
    if (type == yesNo && term.constant.isValid())
        return LiteralFor(term, AsYesNo(term).constant.toBool());
    // The detour through a condition turns a Null into 0, where AsYesNo would keep it.
    if (type == yesNo && term.type && term.type != yesNo)
        return AsValue(AsCondition(term));
    if (Ado::IsNumber(type) && term.type == yesNo)
        return AsNumber(term);
    // Halves go to the even neighbour before storing, so 2.5 is stored as 2.
    return Ado::IsWhole(type) && Ado::IsFractional(term.type) ? AsWhole(term) : AsValue(term);
}

// The common type must be settled before the first term is changed, hence two loops. A server date
// counts as a date here, or its text type would turn all the others into texts. True beside 5
// gives Integer, and True becomes -1.
int Unify(const std::vector<Term*>& alternatives) {
    int type = Ado::Unknown;
    for (const Term* each : alternatives)
        type = CommonType(type, IsServerDate(*each) ? int(Ado::Date) : each->type);
    for (Term* each : alternatives) {
        if (!Values::IsNull(each->constant))
            *each = Ado::IsText(type)   ? AsText(*each)
                    : Ado::IsDate(type) ? AsDate(*each)
                    : type == yesNo     ? AsBit(*each)
                                        : AsNumber(*each);
    }
    return type;
}

bool IsServerDate(const Term& term) {
    // Tests the shape alone; the time may be absent or lack its seconds.
    static const QRegularExpression date(uR"(^\d{4}-\d\d-\d\d( \d\d:\d\d(:\d\d)?)?$)"_s);
    return IsTextLiteral(term) && date.match(term.constant.toString()).hasMatch();
}

}  // namespace ServerRules
