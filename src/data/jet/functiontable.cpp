/*
 * Translates the names of Jet's functions into the SQLite functions that compute them. Each row of
 * the constant table joins a name, the letters for its arguments, a result type and the name to
 * call. FindFunction searches the table from the top and hands out a pointer into it, so the
 * result lives as long as the program and must not be freed. MID, with "tw|w", fits two or three
 * arguments: a text, a whole number and optionally another whole number. Rows may share an SQLite
 * function, as CINT and CLNG do, but of two rows with the same name only the first would be found.
 */
#include "data/jet/functiontable.h"

#include "util/values/adotype.h"

#include <algorithm>
#include <iterator>

namespace Jet {

namespace {

// All except IsNumeric and IsDate return Null when an argument is Null.
constexpr Function functions[] = {
    // Texts
    {u"LEFT", "tw", Ado::VarWChar, "jet_left"},
    {u"RIGHT", "tw", Ado::VarWChar, "jet_right"},
    {u"MID", "tw|w", Ado::VarWChar, "jet_mid"},
    {u"LEN", "t", Ado::Integer, "jet_len"},
    {u"LCASE", "t", Ado::VarWChar, "jet_lcase", true},
    {u"UCASE", "t", Ado::VarWChar, "jet_ucase", true},
    {u"TRIM", "t", Ado::VarWChar, "jet_trim", true},
    {u"LTRIM", "t", Ado::VarWChar, "jet_ltrim", true},
    {u"RTRIM", "t", Ado::VarWChar, "jet_rtrim", true},
    {u"REPLACE", "ttt|www", Ado::VarWChar, "jet_replace"},
    {u"SPACE", "w", Ado::VarWChar, "jet_space"},
    {u"STRING", "wv", Ado::VarWChar, "jet_string"},
    {u"STRREVERSE", "t", Ado::VarWChar, "jet_reverse"},
    {u"STRCONV", "tw", Ado::VarWChar, "jet_strconv"},
    {u"INSTRREV", "tt|ww", Ado::Integer, "jet_instrrev"},
    {u"STRCOMP", "tt|w", Ado::Integer, "jet_strcomp"},
    {u"CHR", "w", Ado::VarWChar, "jet_chr"},
    {u"CHRW", "w", Ado::VarWChar, "jet_chrw"},
    {u"ASC", "t", Ado::Integer, "jet_asc"},
    {u"ASCW", "t", Ado::Integer, "jet_ascw"},
    {u"STR", "n", Ado::VarWChar, "jet_str"},
    {u"CSTR", "v", Ado::VarWChar, "jet_text"},
    {u"FORMAT", "v|tww", Ado::VarWChar, "jet_format"},
    {u"FORMATNUMBER", "v|wwww", Ado::VarWChar, "jet_formatnumber"},
    {u"FORMATCURRENCY", "v|wwww", Ado::VarWChar, "jet_formatcurrency"},
    {u"FORMATPERCENT", "v|wwww", Ado::VarWChar, "jet_formatpercent"},
    {u"FORMATDATETIME", "v|w", Ado::VarWChar, "jet_formatdatetime"},
    // Numbers
    {u"VAL", "t", Ado::Double, "jet_val"},
    {u"CBYTE", "n", Ado::Integer, "jet_whole"},
    {u"CINT", "n", Ado::Integer, "jet_whole"},
    {u"CLNG", "n", Ado::Integer, "jet_whole"},
    {u"CDBL", "n", Ado::Double, "jet_double"},
    {u"CDEC", "n", Ado::Double, "jet_double"},
    {u"CSNG", "n", Ado::Double, "jet_double"},
    {u"CCUR", "n", Ado::Currency, "jet_money"},
    {u"INT", "n", 0, "jet_int"},
    {u"FIX", "n", 0, "jet_fix"},
    {u"ABS", "n", 0, "abs"},
    {u"SGN", "n", Ado::Integer, "sign"},
    {u"ROUND", "n|w", 0, "jet_round"},
    {u"SQR", "n", Ado::Double, "sqrt"},
    {u"EXP", "n", Ado::Double, "exp"},
    {u"LOG", "n", Ado::Double, "ln"},
    {u"SIN", "n", Ado::Double, "sin"},
    {u"COS", "n", Ado::Double, "cos"},
    {u"TAN", "n", Ado::Double, "tan"},
    {u"ATN", "n", Ado::Double, "atan"},
    {u"ISNUMERIC", "v", Ado::Boolean, "jet_isnumeric"},
    // Dates
    {u"YEAR", "d", Ado::Integer, "jet_year"},
    {u"MONTH", "d", Ado::Integer, "jet_month"},
    {u"DAY", "d", Ado::Integer, "jet_day"},
    {u"HOUR", "d", Ado::Integer, "jet_hour"},
    {u"MINUTE", "d", Ado::Integer, "jet_minute"},
    {u"SECOND", "d", Ado::Integer, "jet_second"},
    {u"WEEKDAY", "d|w", Ado::Integer, "jet_weekday"},
    {u"MONTHNAME", "w|w", Ado::VarWChar, "jet_monthname"},
    {u"WEEKDAYNAME", "w|ww", Ado::VarWChar, "jet_weekdayname"},
    {u"DATESERIAL", "www", Ado::Date, "jet_dateserial"},
    {u"TIMESERIAL", "www", Ado::Date, "jet_timeserial"},
    {u"DATEVALUE", "d", Ado::Date, "jet_datevalue"},
    {u"TIMEVALUE", "d", Ado::Date, "jet_timevalue"},
    {u"CDATE", "d", Ado::Date, "jet_moment"},
    {u"CVDATE", "d", Ado::Date, "jet_moment"},
    {u"DATEADD", "twd", Ado::Date, "jet_dateadd"},
    {u"DATEDIFF", "tdd|ww", Ado::Integer, "jet_datediff"},
    {u"DATEPART", "td|ww", Ado::Integer, "jet_datepart"},
    {u"ISDATE", "v", Ado::Boolean, "jet_isdate"},
};

}  // namespace

// Compares the name with one row after another. The comparison is case-sensitive, so "LEFT" is
// found and "Left" is not. An empty name matches no row.
const Function* FindFunction(QStringView name) {
    // Only one "$" is dropped: "LEFT$" becomes "LEFT", but "LEFT$$" becomes "LEFT$" and is not
    // found. The view is a copy, so the caller's text and view stay as they were.
    if (name.endsWith(u'$'))
        name.chop(1);
    const auto found = std::find_if(std::begin(functions), std::end(functions),
                                    [&](const Function& row) { return name == row.name; });
    // An iterator of an array is a plain pointer, so a hit can be returned as it is. The end
    // pointer refers to no row and must become null before a caller sees it.
    return found == std::end(functions) ? nullptr : found;
}

}  // namespace Jet
