#include "sql/server/meaning/formats.h"

#include "util/text/quote.h"
#include "util/values/dateformat.h"

#include <QStringList>

using namespace Qt::StringLiterals;
using Values::DateFormat;

namespace ServerRules {
namespace {

QString Spelled(const QString& pattern) {
    static constexpr std::pair<QStringView, QStringView> names[] = {
        {u"Short Date", u"dd.MM.yyyy"}, {u"Short Time", u"hh:mm"},
        {u"Standard", u"#,##0.00"},     {u"Currency", u"#,##0.00\\р\\."},
        {u"Percent", u"0.00%"},         {u"General Number", u"0.##########"},
    };
    for (const auto& [name, spelled] : names) {
        if (pattern.compare(name, Qt::CaseInsensitive) == 0)
            return spelled.toString();
    }
    return pattern;
}

/// The session's language makes Sunday the first day of the week.
QString NumberOf(DateFormat::Part part, const QString& date) {
    static const std::map<DateFormat::Part, QStringView> parts = {
        {DateFormat::Day, u"dd"},           {DateFormat::WeekdayFromSunday, u"dw"},
        {DateFormat::Week, u"wk"},          {DateFormat::Month, u"mm"},
        {DateFormat::Quarter, u"qq"},       {DateFormat::Year, u"yy"},
        {DateFormat::YearOfCentury, u"yy"}, {DateFormat::Hour, u"hh"},
        {DateFormat::Minute, u"mi"},        {DateFormat::Second, u"ss"},
    };
    if (part == DateFormat::Weekday)
        return u"(DATEPART(dw, %1) + 5) % 7 + 1"_s.arg(date);
    return u"DATEPART(%1, %2)"_s.arg(parts.at(part), date);
}

QString TextOf(const DateFormat::Item& item, const QString& date) {
    if (item.part == DateFormat::Literal)
        return QuoteValue(item.literal);
    const QString number = NumberOf(item.part, date);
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
    if (sample.size() >= 4 && u"2001-02-03 04:05:06"_s.startsWith(sample))
        return u"CONVERT(VARCHAR(%1), %2, 120)"_s.arg(QString::number(sample.size()), date);
    QStringList texts;
    for (const DateFormat::Item& item : format.Items())
        texts << TextOf(item, date);
    return u'(' + texts.join(u" + ") + u')';
}

}  // namespace

QString FormatOnServer(const Term& value, const QString& pattern) {
    if (pattern.isEmpty())
        return AsText(value).sql;
    const QString spelled = Spelled(pattern);
    if (pattern == u"Да/Нет")
        return u"CASE WHEN %1 THEN 'Да' ELSE 'Нет' END"_s.arg(AsCondition(value).sql);
    if (!Ado::IsDate(value.type) && (spelled.contains(u'0') || spelled.contains(u'#')))
        return u"FORMAT(%1, %2, 'ru-RU')"_s.arg(AsFraction(value).sql, QuoteValue(spelled));
    return FormatDate(AsDate(value).sql, DateFormat(spelled));
}

}  // namespace ServerRules
