/*
 * Translates function calls of the file into the server's SQL and finds the types of their
 * results. CallFunction tries three ways in turn: CallSpecial for calls that depend on constants,
 * types or optional arguments, then a row of the table of forms, and last ResultOf, which finds a
 * type only. A special case that returns nothing hands the call on. A Term without sql means that
 * the call stays, with its arguments as they are now, because they are converted in place. Names
 * are compared in capitals and must arrive that way.
 */
#include "sql/server/meaning/functions.h"

#include "sql/server/draft.h"
#include "sql/server/meaning/formats.h"
#include "util/text/quote.h"
#include "util/values/date.h"
#include "util/values/formatfunctions.h"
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
// A mark in place of a type: the result has the type of the first argument, read after that
// argument's conversion.
constexpr int likeFirst = -1;
/// Fractions of more decimals are left to the server's own rounding.
constexpr int mostDecimals = 9;

struct FunctionForm {
    QStringView name;
    /// The first letter of what each argument is: text, whole number, length, place, number, float,
    /// summand, ordered value, date, or any value.
    QStringView arguments;
    int result;
    /// The server's text, with %1 for the first argument. Empty: the call stays, for the server or
    /// for the translation.
    QStringView sql = {};
};

// A row is found by name and number of arguments, hence the two for MID. INSTRREV searches the
// reversed texts and counts back: for 'bc' in 'abcabc' the reversed search finds 1, and 6 + 2 - 2
// - 1 = 5. The server's day 0 is 1 January 1900, so -2 is 30 December 1899, the file's day for a
// bare time. DATESERIAL(2024, 2, 30) adds 1489 months and 29 days to day 0, which gives 1 March
// 2024.
constexpr FunctionForm forms[] = {
    // Texts.
    {u"LEFT", u"tl", text},
    {u"RIGHT", u"tl", text},
    {u"MID", u"tw", text, u"SUBSTRING(%1, %2, 2147483647)"},
    {u"MID", u"tpl", text, u"SUBSTRING(%1, %2, %3)"},
    {u"LEN", u"t", whole, u"LEN(REPLACE(%1, ' ', '.'))"},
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
    {u"CHRW", u"w", text, u"NCHAR(%1)"},
    {u"ASCW", u"t", whole, u"UNICODE(%1)"},
    {u"STR", u"n", text, u"FORMAT(%1, ' #.##############;-#.##############; 0', 'en-US')"},
    {u"CSTR", u"t", text, u"(%1)"},
    {u"FORMAT", u"t", text, u"(%1)"},
    {u"INSTR", u"tt", whole, u"CHARINDEX(%2, %1)"},
    {u"INSTR", u"vvv", whole},
    {u"INSTRREV", u"tt", whole,
     u"CASE CHARINDEX(REVERSE(%2), REVERSE(%1)) WHEN 0 THEN 0 ELSE LEN(REPLACE(%1, ' ', '.')) + "
     u"2 - LEN(REPLACE(%2, ' ', '.')) - CHARINDEX(REVERSE(%2), REVERSE(%1)) END"},
    // Numbers. Val reads as many characters as make a number: the first may be a sign.
    {u"VAL", u"t", fraction,
     u"ISNULL(TRY_CAST(SUBSTRING(REPLACE(%1, ' ', ''), 1, PATINDEX('%[^0-9.]%', "
     u"SUBSTRING(REPLACE(%1, ' ', ''), 2, 40) + 'x')) AS FLOAT), 0)"},
    {u"CBYTE", u"w", whole, u"(%1)"},
    {u"CINT", u"w", whole, u"(%1)"},
    {u"CLNG", u"w", whole, u"(%1)"},
    {u"CDBL", u"f", fraction, u"(%1)"},
    {u"CDEC", u"f", fraction, u"(%1)"},
    {u"CSNG", u"f", fraction, u"(%1)"},
    {u"CCUR", u"n", Ado::Currency, u"CONVERT(MONEY, %1)"},
    {u"INT", u"n", likeFirst},
    {u"FIX", u"n", likeFirst, u"ROUND(%1, 0, 1)"},
    {u"ABS", u"n", likeFirst},
    {u"SGN", u"n", whole, u"CONVERT(INT, SIGN(%1))"},
    {u"ROUND", u"nw", likeFirst},
    {u"SQR", u"n", fraction, u"SQRT(%1)"},
    {u"ATN", u"n", fraction, u"ATAN(%1)"},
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
    {u"DATESERIAL", u"www", date,
     u"DATEADD(dd, %3 - 1, DATEADD(mm, (%1 - 1900) * 12 + %2 - 1, 0))"},
    {u"TIMESERIAL", u"www", date, u"DATEADD(ss, (%1) * 3600 + (%2) * 60 + %3, -2)"},
    {u"DATEVALUE", u"d", date, u"DATEADD(dd, DATEDIFF(dd, 0, %1), 0)"},
    {u"TIMEVALUE", u"d", date, u"DATEADD(dd, -2 - DATEDIFF(dd, 0, %1), %1)"},
    {u"CDATE", u"d", date, u"(%1)"},
    {u"CVDATE", u"d", date, u"(%1)"},
    // Totals. The server's average of whole numbers is whole, and their sum has 32 bits.
    {u"COUNT", u"v", whole},
    {u"AVG", u"a", fraction},
    {u"SUM", u"s", likeFirst},
    {u"MIN", u"o", likeFirst},
    {u"MAX", u"o", likeFirst},
};

/// Functions that only need the type of their result to be known, those of the server among them.
int ResultOf(const QString& name, const Terms& arguments) {
    // Calls also end here when the table has no row for their number of arguments, such as ROUND
    // with three.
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

/// Replaces a smaller number, as a file does. A negative length would end the whole query.
Term AtLeast(int least, const Term& term) {
    // A constant is compared at once, so LEFT(x, -3) gets the length 0 and MID(x, 0, 2) the place
    // 1. Otherwise the comparison goes into the SQL, where the expression appears twice.
    Term number = AsWhole(term);
    if (number.constant.isValid())
        number.sql = number.constant.toInt() < least ? QString::number(least) : number.sql;
    else if (!number.sql.startsWith(u"CASE "))
        number.sql =
            u"CASE WHEN %1 < %2 THEN %2 ELSE %1 END"_s.arg(number.sql, QString::number(least));
    return number;
}

Term AsSummand(const Term& term) {
    Term number = AsNumber(term);
    // The server's sum of INT can overflow, so whole numbers are widened before they are added.
    // The new text starts again from the plain value, where True is the bit 1, and the minus sign
    // makes it count as -1.
    if (Ado::IsWhole(number.type) && number.type != Ado::BigInt) {
        const QString sign = term.type == Ado::Boolean ? u"-"_s : QString();
        number.sql = sign + Converted(u"BIGINT", AsValue(term).sql);
        number.type = Ado::BigInt;
    }
    return number;
}

Term AsArgument(const Term& term, QChar letter) {
    switch (letter.unicode()) {
        case 't':
            return AsText(term);
        case 'w':
            return AsWhole(term);
        case 'l':
            return AtLeast(0, term);
        case 'p':
            return AtLeast(1, term);
        case 'n':
            return AsNumber(term);
        case 'f':
            return AsFloat(term);
        case 'a':
            return term.type == Ado::Currency ? term : AsFloat(term);
        case 's':
            return AsSummand(term);
        case 'o':
            return term.type == Ado::Boolean ? AsNumber(term) : term;
        case 'd':
            return AsDate(term);
        default:
            return AsValue(term);
    }
}

// The call must have as many arguments as the row has letters, which the search in CallFunction
// ensures. The conversion comes first because likeFirst reads the converted type: ABS of a text
// gets the type of the number made from it.
Term CallByForm(const FunctionForm& form, Terms& arguments) {
    for (size_t i = 0; i < arguments.size(); ++i)
        arguments[i] = AsArgument(arguments[i], form.arguments[qsizetype(i)]);
    const auto sql = [&](size_t i) { return arguments[i].sql; };
    Term result{.type = form.result == likeFirst ? arguments.front().type : form.result};
    // All arguments go into one call of arg, which doesn't search the inserted texts again. With
    // chained calls, a "%2" inside the first argument would be replaced too.
    if (!form.sql.isEmpty())
        result.sql = arguments.empty()       ? form.sql.toString()
                     : arguments.size() == 1 ? form.sql.arg(sql(0))
                     : arguments.size() == 2 ? form.sql.arg(sql(0), sql(1))
                                             : form.sql.arg(sql(0), sql(1), sql(2));
    return result;
}

/// IIf, Switch, Choose and Nz.
Term CallChoice(const QString& name, Terms& arguments) {
    // Unify gets pointers to the arguments themselves, so the vector must not grow meanwhile.
    // Conditions stay out: arguments 0, 2, 4 and so on of SWITCH and the first of IIF. So does the
    // index of CHOOSE.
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
    // This is read after Unify, because the first argument of NZ is one of the alternatives. IIF
    // without a third argument gives NULL when its condition fails. SWITCH, CHOOSE and the full
    // IIF get no text, so their calls stay.
    const QString first = arguments.front().sql;
    if (name == u"IIF" && arguments.size() == 2)
        result.sql = u"CASE WHEN %1 THEN %2 END"_s.arg(first, arguments[1].sql);
    else if (name == u"NZ")
        result.sql = u"COALESCE(%1, %2)"_s.arg(first, arguments.size() > 1       ? arguments[1].sql
                                                      : Ado::IsText(result.type) ? u"''"_s
                                                                                 : u"0"_s);
    return result;
}

/// Returns the argument as an expression for the first day of the week, from 1 for Sunday. 0 stands
/// for the system's setting, which is Monday.
QString FirstDay(const Terms& arguments, size_t index) {
    // An omitted argument counts as the constant 1. The constant is therefore missing only if the
    // argument exists, and reading it again below stays in range.
    const QVariant day = index < arguments.size() ? AsWhole(arguments[index]).constant : 1;
    return !day.isValid() ? AsWhole(arguments[index]).Enclosed()
                          : QString::number(day.toInt() > 0 ? day.toInt() : 2);
}

/// Moves a date so that its week begins on Sunday, as the server's weeks do.
QString FromSunday(const QString& moment, const QString& firstDay) {
    bool isNumber = false;
    const int day = firstDay.toInt(&isNumber);
    // For weeks from Monday the shift is 1 - 2 = -1: a Monday becomes a Sunday, for which
    // DATEPART(dw) gives 1. A day that isn't a plain number is subtracted on the server.
    const QString shift = isNumber ? QString::number(1 - day) : u"1 - "_s + firstDay;
    return day == 1 ? moment : u"DATEADD(dd, %1, %2)"_s.arg(shift, moment);
}

/// Returns the number of the week. The rules are those of the file: week 1 contains 1 January, or
/// it is the first with four days in the year, or the first whole one.
QString WeekOfYear(const QString& moment, const QString& firstDay, int rule) {
    if (firstDay == u"1" && rule < 2)
        return u"DATEPART(wk, %1)"_s.arg(moment);
    // This is the day's place in its week, from 1 to 7. For rules from 2 on, one decisive day
    // stands for the whole week: the fourth under rule 2, otherwise the first. With weeks from
    // Monday, Friday 1 January 2021 has place 5, so 4 - 5 leads to 31 December 2020, day 366, and
    // (366 + 6) / 7 is cut to week 53.
    const QString weekday = u"DATEPART(dw, %1)"_s.arg(FromSunday(moment, firstDay));
    const QString decisive =
        u"DATEADD(dd, %1 - %2, %3)"_s.arg(rule == 2 ? u"4"_s : u"1"_s, weekday, moment);
    // If 1 January ends its week, 1 - 7 + 13 = 7 gives week 1, and the next day 2 - 1 + 13 = 14
    // gives week 2.
    const QString days = rule < 2 ? u"DATEPART(dy, %1) - %2 + 13"_s.arg(moment, weekday)
                                  : u"DATEPART(dy, %1) + 6"_s.arg(decisive);
    return u"CONVERT(INT, CONVERT(FLOAT, %1) / 7)"_s.arg(days);
}

/// DateAdd, DateDiff and DatePart with their interval as a text.
std::optional<Term> CallWithInterval(const QString& name, const Terms& arguments) {
    static const QHash<QString, QString> intervals = {
        {u"yyyy"_s, u"yy"_s}, {u"q"_s, u"qq"_s}, {u"m"_s, u"mm"_s},  {u"y"_s, u"dy"_s},
        {u"d"_s, u"dd"_s},    {u"w"_s, u"dw"_s}, {u"ww"_s, u"wk"_s}, {u"h"_s, u"hh"_s},
        {u"n"_s, u"mi"_s},    {u"s"_s, u"ss"_s}};
    const QString interval = intervals.value(arguments.front().constant.toString().toLower());
    // The index of the last date. Up to two arguments may follow it: the first day of the week and
    // the rule for week 1. The server's own DATEADD(dd, ...) returns nothing here, since "dd" is
    // no key of the table, and gets its type from ResultOf.
    const size_t dates = name == u"DATEPART" ? 1 : 2;
    if (interval.isEmpty() || arguments.size() < dates + 1 || arguments.size() > dates + 3)
        return {};
    const QString last = AsDate(arguments[dates]).sql;
    const QString firstDay = FirstDay(arguments, dates + 1);
    if (name == u"DATEPART" && interval == u"wk") {
        const int rule = arguments.size() > 3 ? arguments[3].constant.toInt() : 1;
        return Term{WeekOfYear(last, firstDay, rule), whole};
    }
    if (name == u"DATEPART")
        return Term{u"DATEPART(%1, %2)"_s.arg(
                        interval, interval == u"dw" ? FromSunday(last, firstDay) : last),
                    whole};
    if (name == u"DATEADD")
        return Term{u"DATEADD(%1, %2, %3)"_s.arg(interval, AsWhole(arguments[1]).sql, last), date};
    const QString first = AsDate(arguments[1]).sql;
    // "w" counts spans of seven days: 13 days give 13 / 7, cut to 1. "ww" counts the beginnings of
    // weeks between the dates. The server counts Sundays, so both dates are moved: with weeks from
    // Monday, Sunday to Monday becomes Saturday to Sunday, which counts 1.
    if (interval == u"dw")
        return Term{u"CONVERT(INT, CONVERT(FLOAT, DATEDIFF(dd, %1, %2)) / 7)"_s.arg(first, last),
                    whole};
    if (interval == u"wk")
        return Term{
            u"DATEDIFF(wk, %1, %2)"_s.arg(FromSunday(first, firstDay), FromSunday(last, firstDay)),
            whole};
    return Term{u"DATEDIFF(%1, %2, %3)"_s.arg(interval, first, last), whole};
}

/// MonthName and WeekdayName.
Term CallName(const QString& name, const Terms& arguments) {
    const bool isMonth = name == u"MONTHNAME";
    const bool isShort = arguments.size() > 1 && AsYesNo(arguments[1]).constant.toBool();
    const auto nameOf = isMonth ? (isShort ? Values::ShortMonthName : Values::MonthName)
                                : (isShort ? Values::ShortWeekdayName : Values::WeekdayName);
    QStringList names;
    for (int i = 1; i <= (isMonth ? 12 : 7); ++i)
        names << QuoteValue(nameOf(i));
    // Day 1 of a week from Sunday gives (1 + 1 + 4) % 7 + 1 = 7, the last name; of a week from
    // Monday it gives (1 + 2 + 4) % 7 + 1 = 1. CHOOSE returns NULL for a month outside 1 to 12.
    const QString number = AsWhole(arguments.front()).sql;
    // The names begin with Monday.
    const QString place =
        isMonth ? number : u"(%1 + %2 + 4) % 7 + 1"_s.arg(number, FirstDay(arguments, 2));
    return {u"CHOOSE(%1, %2)"_s.arg(place, names.join(u", ")), text};
}

/// CBool, IsNull, IsNumeric and IsDate.
std::optional<Term> CallTest(const QString& name, const Term& value) {
    if (name == u"CBOOL")
        return AsYesNo(value);
    // A value counts as a number or a date if its conversion isn't NULL. The result is marked as a
    // condition, because the server doesn't take a comparison for a value.
    const auto tested = [](const Term& term, const QString& test) {
        return Term{AsValue(term).sql + test, Ado::Boolean, Form::Condition};
    };
    if (name == u"ISNULL")
        return tested(value, u" IS NULL"_s);
    const bool isText = Ado::IsText(value.type);
    if (name == u"ISNUMERIC" && (isText || Ado::IsNumber(value.type)))
        return tested(AsNumber(value), u" IS NOT NULL"_s);
    if (name == u"ISDATE" && (isText || Ado::IsDate(value.type)))
        return tested(AsDate(value), u" IS NOT NULL"_s);
    return {};
}

/// Returns nothing when the decimals depend on the row.
std::optional<Term> CallRound(const Terms& arguments) {
    // Missing decimals mean 0, and negative ones are raised to 0. When nothing is returned, as for
    // ROUND(x, 12), the table's row keeps the server's ROUND.
    const QVariant decimals = arguments.size() > 1 ? arguments[1].constant : 0;
    if (!decimals.isValid() || decimals.toInt() > mostDecimals)
        return {};
    return Rounded(AsNumber(arguments[0]), std::max(decimals.toInt(), 0));
}

/// Completes a year of two digits.
int WholeYear(int year) {
    // 29 becomes 2029 and 30 becomes 1930, while 100 and -1 stay.
    return year < 0 || year > 99 ? year : year < 30 ? year + 2000 : year + 1900;
}

/// Format(value, 'pattern'). A first day of the week counts in the patterns "w" and "ww" only.
Term CallFormat(const Terms& arguments) {
    const QString pattern = arguments[1].constant.toString();
    const QString lower = pattern.toLower();
    if (arguments.size() == 2 || !Ado::IsDate(arguments[0].type) ||
        (lower != u"w" && lower != u"ww"))
        return {FormatOnServer(arguments[0], pattern), text};
    // DATEPART wants the interval first, so the arguments change places: Format(day, 'ww', 2, 2)
    // is worked out as DatePart('ww', day, 2, 2).
    Terms part{arguments[1], arguments[0]};
    part.insert(part.end(), arguments.begin() + 2, arguments.end());
    return AsText(*CallWithInterval(u"DATEPART"_s, part));
}

/// FormatNumber and its relatives. Returns nothing for other functions, and when an option depends
/// on the row.
std::optional<Term> CallFormatFunction(const QString& name, const Terms& arguments) {
    using Values::FormatFunction;
    static const QHash<QString, FormatFunction> functions = {
        {u"FORMATNUMBER"_s, FormatFunction::Number},
        {u"FORMATCURRENCY"_s, FormatFunction::Currency},
        {u"FORMATPERCENT"_s, FormatFunction::Percent},
        {u"FORMATDATETIME"_s, FormatFunction::DateTime}};
    const auto function = functions.find(name);
    if (function == functions.end())
        return {};
    QList<qint64> options;
    for (size_t i = 1; i < arguments.size(); ++i) {
        const QVariant option = AsWhole(arguments[i]).constant;
        if (!Values::HasValue(option))
            return {};
        options += option.toLongLong();
    }
    return Term{FormatOnServer(arguments[0], Values::PatternOf(*function, options)), text};
}

/// StrConv. Returns nothing for capitals at the start of words, which the server can't make.
std::optional<Term> CallStrConv(const Terms& arguments) {
    const int conversion = arguments.size() == 2 ? arguments[1].constant.toInt() : 0;
    if (conversion != 1 && conversion != 2)
        return {};
    return Term{(conversion == 1 ? u"UPPER(%1)"_s : u"LOWER(%1)"_s).arg(AsText(arguments[0]).sql),
                text};
}

/// Returns nothing unless the call depends on more than the number of its arguments.
std::optional<Term> CallSpecial(const QString& name, Terms& arguments) {
    const Term& first = arguments.front();
    if (name == u"IIF" || name == u"SWITCH" || name == u"CHOOSE" || name == u"NZ")
        return CallChoice(name, arguments);
    if (name == u"DATEADD" || name == u"DATEDIFF" || name == u"DATEPART")
        return CallWithInterval(name, arguments);
    if (name == u"WEEKDAY")
        return Term{
            u"DATEPART(dw, %1)"_s.arg(FromSunday(AsDate(first).sql, FirstDay(arguments, 1))),
            whole};
    if (name == u"MONTHNAME" || name == u"WEEKDAYNAME")
        return CallName(name, arguments);
    // A third argument must be a number, the first day of the week. The server's own FORMAT has
    // the name of a culture there, and such a call stays.
    if (name == u"FORMAT" && arguments.size() > 1 &&
        arguments[1].constant.typeId() == QMetaType::QString &&
        (arguments.size() == 2 || Ado::IsNumber(arguments[2].type)))
        return CallFormat(arguments);
    if (const auto formatted = CallFormatFunction(name, arguments))
        return formatted;
    if (name == u"STRCONV")
        return CallStrConv(arguments);
    if (name == u"ROUND" && arguments.size() < 3)
        return CallRound(arguments);
    // This changes the argument without returning. The call leaves at the next test, and its row
    // in the table builds the date from the completed year, such as 2024 for 24.
    if (name == u"DATESERIAL" && Values::HasValue(first.constant))
        arguments[0].sql = QString::number(WholeYear(first.constant.toInt()));
    // Below this line there is exactly one argument. The server's ISNULL(a, b) leaves here and
    // isn't taken for the test of the same name.
    if (arguments.size() > 1)
        return {};
    if (name == u"CBOOL" || name.startsWith(u"IS"))
        return CallTest(name, first);
    // The blanks at the end don't count on the server, and a text without blanks has none.
    if (name == u"LEN" && first.IsCallOf(u"REPLACE"))
        return Term{.type = whole};
    // The server's MAX and MIN refuse bits, so they compare numbers. Converting back to BIT turns
    // every number but 0 into 1.
    if ((name == u"MAX" || name == u"MIN") && first.type == Ado::Boolean)
        return Term{u"CONVERT(BIT, %1(%2))"_s.arg(name, AsNumber(first).sql), Ado::Boolean};
    // COUNT doesn't take the server's type IMAGE. DATALENGTH is NULL exactly where the value is,
    // so the count is the same.
    if (name == u"COUNT" && first.type == Ado::LongVarBinary)
        return Term{u"COUNT(DATALENGTH(%1))"_s.arg(first.sql), whole};
    // Cutting the fraction off a date leaves the day at midnight. The inner call ends at the
    // table's row, because no special case handles DATEVALUE.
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
    // The server accepts no bare condition as an argument, so each one becomes a value.
    for (Term& argument : arguments)
        argument = AsValue(argument);
    // CONVERT and TRY_CONVERT name the type of their result in the first argument.
    const bool converts = name.endsWith(u"CONVERT") && !arguments.empty();
    return {.type = converts ? TypeNamed(arguments.front().sql) : ResultOf(name, arguments)};
}

// These functions of the server begin with a word that is no value: a type, as in CONVERT(INT, x),
// or a part of a date, as in DATEADD(dd, 1, x). The name must be in capitals.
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
        {fraction, u"FLOAT REAL"_s.split(u' ')},
        {Ado::Currency, u"MONEY SMALLMONEY"_s.split(u' ')},
        {Ado::Numeric, u"DECIMAL NUMERIC"_s.split(u' ')},
        {date, u"DATE DATETIME DATETIME2 SMALLDATETIME"_s.split(u' ')},
        {Ado::Boolean, {u"BIT"_s}},
    };
    for (const auto& [type, names] : types) {
        // A size in brackets is cut off first: "decimal (10, 2)" is looked up as "decimal", and
        // here the case of letters doesn't matter.
        if (names.contains(name.section(u'(', 0, 0).trimmed(), Qt::CaseInsensitive))
            return type;
    }
    return Ado::Unknown;
}

}  // namespace ServerRules
