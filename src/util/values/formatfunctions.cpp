/*
 * Translates the numeric options of the format functions into a pattern, with defaults for options
 * that are left out: `Number` without options gives "#,##0.00".
 */
#include "util/values/formatfunctions.h"

#include <QStringList>

using namespace Qt::StringLiterals;

QString Values::PatternOf(FormatFunction function, const QList<qint64>& options) {
    if (function == FormatFunction::DateTime) {
        static const QStringList forms = {u"General Date"_s, u"Long Date"_s, u"Short Date"_s,
                                          u"Long Time"_s, u"Short Time"_s};
        // A number outside 0 to 4 falls back to "General Date".
        return forms.value(options.value(0), forms[0]);
    }
    constexpr int usual = -2;
    constexpr qint64 mostDecimals = 15;
    const qint64 decimals = options.value(0, -1);
    QString pattern = options.value(3, usual) == 0 ? QString() : u"#,##"_s;
    pattern += options.value(1, usual) == 0 ? u'#' : u'0';
    if (decimals != 0)
        pattern += u'.' + QString(decimals < 0 ? 2 : qMin(decimals, mostDecimals), u'0');
    if (function == FormatFunction::Currency)
        pattern += u"р."_s;
    if (function == FormatFunction::Percent)
        pattern += u'%';
    const bool hasParentheses = options.value(2, usual) != 0 && options.value(2, usual) != usual;
    // `arg` fills both places, so "0.00" becomes "0.00;(0.00)", whose second half is for negative
    // numbers.
    return hasParentheses ? u"%1;(%1)"_s.arg(pattern) : pattern;
}
