/*
 * Builds the server's SQL for a Format call whose pattern is known beforehand. FormatOnServer
 * expands the pattern's name, has the pattern read and chooses a builder by the class of the
 * format it gets. FormatDate joins one text for each item, made by TextOf from the number that
 * NumberOf supplies, while FormatNumber respells the pattern for the server's FORMAT. A pattern
 * that can't be read leaves the value as plain text.
 */
#include "sql/server/meaning/formats.h"

#include "util/text/quote.h"
#include "util/values/dateformat.h"
#include "util/values/numberformat.h"

#include <QStringList>

using namespace Qt::StringLiterals;
using Values::DateFormat;

namespace ServerRules {
namespace {

/// The session's language makes Sunday the first day of the week.
QString NumberOf(DateFormat::Part part, const QString& date) {
    static const std::map<DateFormat::Part, QStringView> parts = {
        {DateFormat::Day, u"dd"},           {DateFormat::WeekdayFromSunday, u"dw"},
        {DateFormat::Week, u"wk"},          {DateFormat::Month, u"mm"},
        {DateFormat::Quarter, u"qq"},       {DateFormat::Year, u"yy"},
        {DateFormat::YearOfCentury, u"yy"}, {DateFormat::Hour, u"hh"},
        {DateFormat::Minute, u"mi"},        {DateFormat::Second, u"ss"},
    };
    // DATEPART counts Sunday as 1, but this part counts from Monday: Sunday gives (1 + 5) % 7 + 1
    // = 7, Monday (2 + 5) % 7 + 1 = 1. It has no entry in the table, where at() would throw.
    if (part == DateFormat::Weekday)
        return u"(DATEPART(dw, %1) + 5) % 7 + 1"_s.arg(date);
    return u"DATEPART(%1, %2)"_s.arg(parts.at(part), date);
}

QString TextOf(const DateFormat::Item& item, const QString& date) {
    if (item.part == DateFormat::Literal)
        return QuoteValue(item.literal);
    const QString number = NumberOf(item.part, date);
    // Adding 100 keeps a leading zero: 5 becomes 105 and then "05". It also shortens a year, since
    // 2001 gives 2101 and then "01".
    if (!item.name)
        return item.digits == 2 ? u"RIGHT(CONVERT(VARCHAR, 100 + %1), 2)"_s.arg(number)
                                : u"CONVERT(VARCHAR, %1)"_s.arg(number);
    QStringList names;
    for (int i = 1; i <= (item.part == DateFormat::Month ? 12 : 7); ++i)
        names << QuoteValue(item.name(i));
    return u"CHOOSE(%1, %2)"_s.arg(number, names.join(u", "));
}

QString FormatDate(const QString& date, const DateFormat& format) {
    // The patterns of the filters are beginnings of the server's style 120.
    const QString sample = format.ToText(QDateTime({2001, 2, 3}, {4, 5, 6}, Qt::UTC));
    // A sample of "2001-02-03" becomes CONVERT(VARCHAR(10), ..., 120). Shorter samples are
    // refused, because a month without a leading zero gives "2", which also begins this text.
    if (sample.size() >= 4 && u"2001-02-03 04:05:06"_s.startsWith(sample))
        return u"CONVERT(VARCHAR(%1), %2, 120)"_s.arg(QString::number(sample.size()), date);
    QStringList texts;
    for (const DateFormat::Item& item : format.Items())
        texts << TextOf(item, date);
    return u'(' + texts.join(u" + ") + u')';
}

/// The server rounds halves up, and takes more letters and signs for parts of a pattern.
QString FormatNumber(const Term& number, QStringView pattern) {
    QString spelled;
    int decimals = 0;
    bool isFirstSection = true;
    bool isBehindSign = false;
    while (!pattern.empty()) {
        const QChar sign = pattern[0];
        const bool isDigit = sign == u'0' || sign == u'#';
        // A comma or point without a digit place behind it is escaped as a literal. The server
        // would take a comma after the last digit for a division by 1000.
        const bool beforeDigit = pattern.size() > 1 && (pattern[1] == u'0' || pattern[1] == u'#');
        const bool isDecimalSign = sign == u'.' && beforeDigit && !isBehindSign;
        if (isDigit || isDecimalSign || sign == u';' || (sign == u',' && beforeDigit)) {
            spelled += sign;
            pattern = pattern.sliced(1);
        } else if (sign == u'%') {
            // The server multiplies by 100 for this sign, so two more decimals must survive the
            // rounding: "0.0%" counts 3, and 0.12345 becomes 0.123, then 12.3%.
            spelled += Values::TakeLiteral(pattern);
            decimals += isFirstSection ? 2 : 0;
        } else {
            for (const QChar literal : Values::TakeLiteral(pattern)) {
                if (u"0#.,;%‰'\"\\eE"_s.contains(literal))
                    spelled += u'\\';
                spelled += literal;
            }
        }
        // All sections are rounded like the first.
        isFirstSection = isFirstSection && sign != u';';
        decimals += isFirstSection && isDigit && isBehindSign;
        isBehindSign = sign != u';' && (isBehindSign || isDecimalSign);
    }
    return u"FORMAT(%1, %2, 'ru-RU')"_s.arg(Rounded(number, decimals).sql, QuoteValue(spelled));
}

}  // namespace

QString FormatOnServer(const Term& value, const QString& pattern) {
    const QString spelled = Values::ExpandFormatName(pattern);
    if (spelled == u">" || spelled == u"<")
        return (spelled == u">" ? u"UPPER(%1)"_s : u"LOWER(%1)"_s).arg(AsText(value).sql);
    const std::shared_ptr<const Values::ValueFormat> format = Values::ReadFormat(spelled);
    if (!format)
        return AsText(value).sql;
    const auto* ofDates = dynamic_cast<const DateFormat*>(format.get());
    const bool isOfNumbers = dynamic_cast<const Values::NumberFormat*>(format.get());
    const QString text = ofDates       ? FormatDate(AsDate(value).sql, *ofDates)
                         : isOfNumbers ? FormatNumber(AsNumber(value), spelled)
                                       : ChooseByYesNo(value, u"Да", u"Нет").sql;
    // What can't be read stays as it is.
    return Ado::IsText(value.type) ? u"COALESCE(%1, %2)"_s.arg(text, value.sql) : text;
}

}  // namespace ServerRules
