#include "sql/server/meaning/functions.h"

#include "sql/server/meaning/formats.h"
#include "util/values/value.h"

#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace ServerRules {
namespace {

using Form = Term::Form;

constexpr int text = Ado::VarWChar;
constexpr int whole = Ado::Integer;
constexpr int fraction = Ado::Double;
constexpr int date = Ado::Date;
constexpr int likeFirst = -1;

struct FunctionForm {
    QStringView name;
    /// The first letter of what each argument is: text, whole number, length, number, fraction,
    /// summand, ordered value, date, condition, or any value.
    QStringView arguments;
    int result;
    /// The server's text, with %1 for the first argument. Empty: the call stays, for the server or
    /// for the translation.
    QStringView sql = {};
};

constexpr FunctionForm forms[] = {
    // Texts.
    {u"LEFT", u"tl", text},
    {u"RIGHT", u"tl", text},
    {u"MID", u"tw", text, u"SUBSTRING(%1, %2, 4000)"},
    {u"MID", u"twl", text, u"SUBSTRING(%1, %2, %3)"},
    {u"LEN", u"t", whole},
    {u"LCASE", u"t", text, u"LOWER(%1)"},
    {u"UCASE", u"t", text, u"UPPER(%1)"},
    {u"TRIM", u"t", text, u"LTRIM(RTRIM(%1))"},
    {u"LTRIM", u"t", text},
    {u"RTRIM", u"t", text},
    {u"REPLACE", u"ttt", text},
    {u"SPACE", u"w", text},
    {u"STRING", u"wt", text, u"REPLICATE(LEFT(%2, 1), %1)"},
    {u"STRREVERSE", u"t", text, u"REVERSE(%1)"},
    {u"STRCOMP", u"tt", whole, u"CASE WHEN %1 < %2 THEN -1 WHEN %1 > %2 THEN 1 ELSE 0 END"},
    {u"CHR", u"w", text, u"CHAR(%1)"},
    {u"ASC", u"t", whole, u"ASCII(%1)"},
    {u"CSTR", u"t", text, u"(%1)"},
    {u"FORMAT", u"t", text, u"(%1)"},
    {u"INSTR", u"tt", whole, u"CHARINDEX(%2, %1)"},
    {u"INSTR", u"vvv", whole},
    // Numbers. Val reads as many characters as make a number: the first may be a sign.
    {u"VAL", u"t", fraction,
     u"ISNULL(TRY_CAST(SUBSTRING(LTRIM(%1), 1, PATINDEX('%[^0-9.]%', "
     u"SUBSTRING(LTRIM(%1), 2, 40) + 'x')) AS FLOAT), 0)"},
    {u"CINT", u"w", whole},
    {u"CLNG", u"w", whole, u"(%1)"},
    {u"CDBL", u"f", fraction, u"(%1)"},
    {u"CSNG", u"f", fraction, u"(%1)"},
    {u"CCUR", u"n", Ado::Currency, u"CONVERT(MONEY, %1)"},
    {u"CBOOL", u"c", Ado::Boolean},
    {u"INT", u"n", likeFirst},
    {u"FIX", u"n", likeFirst, u"ROUND(%1, 0, 1)"},
    {u"ABS", u"n", likeFirst},
    {u"SGN", u"n", whole, u"CONVERT(INT, SIGN(%1))"},
    {u"ROUND", u"n", likeFirst, u"ROUND(%1, 0)"},
    {u"ROUND", u"nw", likeFirst},
    {u"SQR", u"n", fraction, u"SQRT(%1)"},
    {u"ATN", u"n", fraction, u"ATAN(%1)"},
    {u"ISNUMERIC", u"v", Ado::Boolean},
    {u"ISDATE", u"v", Ado::Boolean},
    // Dates.
    {u"NOW", u"", date},
    {u"DATE", u"", date, u"DATEADD(dd, DATEDIFF(dd, 0, GETDATE()), 0)"},
    {u"TIME", u"", date, u"DATEADD(dd, -2 - DATEDIFF(dd, 0, GETDATE()), GETDATE())"},
    {u"YEAR", u"d", whole},
    {u"MONTH", u"d", whole},
    {u"DAY", u"d", whole},
    {u"HOUR", u"d", whole, u"DATEPART(hh, %1)"},
    {u"MINUTE", u"d", whole, u"DATEPART(mi, %1)"},
    {u"SECOND", u"d", whole, u"DATEPART(ss, %1)"},
    {u"WEEKDAY", u"d", whole, u"DATEPART(dw, %1)"},
    {u"WEEKDAY", u"dw", whole, u"((DATEPART(dw, %1) + 7 - (%2)) % 7 + 1)"},
    {u"DATESERIAL", u"www", date,
     u"DATEADD(dd, %3 - 1, DATEADD(mm, (%1 - 1900) * 12 + %2 - 1, 0))"},
    {u"TIMESERIAL", u"www", date, u"DATEADD(ss, (%1) * 3600 + (%2) * 60 + %3, -2)"},
    {u"DATEVALUE", u"d", date, u"DATEADD(dd, DATEDIFF(dd, 0, %1), 0)"},
    {u"TIMEVALUE", u"d", date, u"DATEADD(dd, -2 - DATEDIFF(dd, 0, %1), %1)"},
    {u"CDATE", u"d", date, u"(%1)"},
    {u"CVDATE", u"d", date, u"(%1)"},
    // Totals. The server's average of whole numbers is whole, and their sum has 32 bits.
    {u"COUNT", u"v", whole},
    {u"AVG", u"f", fraction},
    {u"SUM", u"s", likeFirst},
    {u"MIN", u"o", likeFirst},
    {u"MAX", u"o", likeFirst},
};

/// Functions that only need the type of their result to be known, those of the server among them.
int ResultOf(const QString& name, const Terms& arguments) {
    static const std::pair<int, QStringList> results[] = {
        {text, u"CONCAT SUBSTRING LOWER UPPER REPLICATE REVERSE CHAR NCHAR FORMAT"_s.split(u' ')},
        {whole, u"CHARINDEX PATINDEX ASCII DATEDIFF DATEPART"_s.split(u' ')},
        {fraction, u"POWER SQRT EXP LOG SIN COS TAN ATAN"_s.split(u' ')},
        {date, u"GETDATE DATEADD"_s.split(u' ')},
        {likeFirst, u"ISNULL NULLIF COALESCE FLOOR CEILING ROUND SIGN"_s.split(u' ')},
    };
    for (const auto& [type, names] : results) {
        if (names.contains(name))
            return type != likeFirst ? type : arguments.empty() ? 0 : arguments.front().type;
    }
    return Ado::Unknown;
}

/// A negative length gives Null in a file, and would end the whole query on the server.
Term AsLength(const Term& term) {
    Term length = AsWhole(term);
    if (!length.constant.isValid() && !length.sql.startsWith(u"CASE "))
        length.sql = u"CASE WHEN %1 >= 0 THEN %1 END"_s.arg(length.sql);
    return length;
}

Term AsSummand(const Term& term) {
    Term number = AsNumber(term);
    if (Ado::IsWhole(number.type) && number.type != Ado::BigInt)
        return {u"CONVERT(BIGINT, %1)"_s.arg(AsValue(term).sql),
                Ado::BigInt,
                Form::Operand,
                {},
                term.range};
    return number;
}

Term AsArgument(const Term& term, QChar letter) {
    switch (letter.unicode()) {
        case 't':
            return AsText(term);
        case 'w':
            return AsWhole(term);
        case 'l':
            return AsLength(term);
        case 'n':
            return AsNumber(term);
        case 'f':
            return AsFraction(term);
        case 's':
            return AsSummand(term);
        case 'o':
            return term.type == Ado::Boolean ? AsNumber(term) : term;
        case 'd':
            return AsDate(term);
        case 'c':
            return AsCondition(term);
        default:
            return AsValue(term);
    }
}

Term CallByForm(const FunctionForm& form, Terms& arguments) {
    for (size_t i = 0; i < arguments.size(); ++i)
        arguments[i] = AsArgument(arguments[i], form.arguments[qsizetype(i)]);
    const auto sql = [&](size_t i) { return arguments[i].sql; };
    Term result{.type = form.result == likeFirst ? arguments.front().type : form.result};
    if (!form.sql.isEmpty())
        result.sql = arguments.empty()       ? form.sql.toString()
                     : arguments.size() == 1 ? form.sql.arg(sql(0))
                     : arguments.size() == 2 ? form.sql.arg(sql(0), sql(1))
                                             : form.sql.arg(sql(0), sql(1), sql(2));
    return result;
}

/// IIf, Switch, Choose and Nz.
Term CallChoice(const QString& name, Terms& arguments) {
    std::vector<Term*> alternatives;
    for (size_t i = 0; i < arguments.size(); ++i) {
        if (name == u"SWITCH" ? i % 2 == 0 : name == u"IIF" && i == 0)
            arguments[i] = AsCondition(arguments[i]);
        else if (name == u"CHOOSE" && i == 0)
            arguments[i] = AsWhole(arguments[i]);
        else
            alternatives.push_back(&arguments[i]);
    }
    Term result{.type = Unify(alternatives)};
    const QString first = arguments.front().sql;
    if (name == u"IIF" && arguments.size() == 2)
        result.sql = u"CASE WHEN %1 THEN %2 END"_s.arg(first, arguments[1].sql);
    else if (name == u"NZ")
        result.sql = u"COALESCE(%1, %2)"_s.arg(first, arguments.size() > 1       ? arguments[1].sql
                                                      : Ado::IsText(result.type) ? u"''"_s
                                                                                 : u"0"_s);
    return result;
}

/// DateAdd, DateDiff and DatePart with their interval as a text.
std::optional<Term> CallWithInterval(const QString& name, const Terms& arguments) {
    static const QHash<QString, QString> intervals = {
        {u"yyyy"_s, u"yy"_s}, {u"q"_s, u"qq"_s}, {u"m"_s, u"mm"_s},  {u"y"_s, u"dy"_s},
        {u"d"_s, u"dd"_s},    {u"w"_s, u"dw"_s}, {u"ww"_s, u"wk"_s}, {u"h"_s, u"hh"_s},
        {u"n"_s, u"mi"_s},    {u"s"_s, u"ss"_s}};
    const QString interval = intervals.value(arguments.front().constant.toString().toLower());
    if (interval.isEmpty() || arguments.size() != (name == u"DATEPART" ? 2u : 3u))
        return {};
    const QString last = AsDate(arguments.back()).sql;
    if (name == u"DATEPART")
        return Term{u"DATEPART(%1, %2)"_s.arg(interval, last), whole};
    if (name == u"DATEADD")
        return Term{u"DATEADD(%1, %2, %3)"_s.arg(interval, AsWhole(arguments[1]).sql, last), date};
    const QString first = AsDate(arguments[1]).sql;
    if (interval == u"dw")
        return Term{u"CONVERT(INT, CONVERT(FLOAT, DATEDIFF(dd, %1, %2)) / 7)"_s.arg(first, last),
                    whole};
    return Term{u"DATEDIFF(%1, %2, %3)"_s.arg(interval, first, last), whole};
}

/// Returns nothing unless the call depends on more than the number of its arguments.
std::optional<Term> CallSpecial(const QString& name, Terms& arguments) {
    const Term& first = arguments.front();
    if (name == u"IIF" || name == u"SWITCH" || name == u"CHOOSE" || name == u"NZ")
        return CallChoice(name, arguments);
    if (name == u"DATEADD" || name == u"DATEDIFF" || name == u"DATEPART")
        return CallWithInterval(name, arguments);
    if (name == u"FORMAT" && arguments.size() == 2 &&
        arguments[1].constant.typeId() == QMetaType::QString)
        return Term{FormatOnServer(first, arguments[1].constant.toString()), text};
    if (arguments.size() > 1)
        return {};
    if (name == u"ISNULL")
        return Term{AsValue(first).sql + u" IS NULL"_s, Ado::Boolean, Form::Condition};
    if (name == u"COUNT" && first.type == Ado::LongVarBinary)
        return Term{u"COUNT(DATALENGTH(%1))"_s.arg(first.sql), whole};
    if (name == u"MONTHNAME") {
        const Term month{u"DATEADD(mm, %1 - 1, 0)"_s.arg(AsWhole(first).sql), date};
        return Term{FormatOnServer(month, u"mmmm"_s), text};
    }
    if ((name == u"INT" || name == u"FIX") && Ado::IsDate(first.type))
        return CallFunction(u"DATEVALUE"_s, arguments);
    return {};
}

}  // namespace

Term CallFunction(const QString& name, Terms& arguments) {
    if (const auto special = arguments.empty() ? std::nullopt : CallSpecial(name, arguments))
        return *special;
    const auto form = std::ranges::find_if(forms, [&](const FunctionForm& each) {
        return each.name == name && size_t(each.arguments.size()) == arguments.size();
    });
    if (form != std::end(forms))
        return CallByForm(*form, arguments);
    for (Term& argument : arguments)
        argument = AsValue(argument);
    const bool converts = name.endsWith(u"CONVERT") && !arguments.empty();
    return {.type = converts ? TypeNamed(arguments.front().sql) : ResultOf(name, arguments)};
}

bool BeginsWithKeyword(const QString& function) {
    static const QStringList functions =
        u"CONVERT TRY_CONVERT DATEADD DATEDIFF DATEPART DATENAME"_s.split(u' ');
    return functions.contains(function);
}

int TypeNamed(const QString& name) {
    static const std::pair<int, QStringList> types[] = {
        {text, u"CHAR NCHAR VARCHAR NVARCHAR"_s.split(u' ')},
        {whole, u"INT INTEGER SMALLINT TINYINT"_s.split(u' ')},
        {Ado::BigInt, {u"BIGINT"_s}},
        {fraction, u"FLOAT REAL MONEY DECIMAL NUMERIC"_s.split(u' ')},
        {date, u"DATE DATETIME DATETIME2 SMALLDATETIME"_s.split(u' ')},
        {Ado::Boolean, {u"BIT"_s}},
    };
    for (const auto& [type, names] : types) {
        if (names.contains(name.section(u'(', 0, 0).trimmed(), Qt::CaseInsensitive))
            return type;
    }
    return Ado::Unknown;
}

}  // namespace ServerRules
