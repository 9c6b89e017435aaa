/*
 * Turns a pattern into a list of items once, then walks that list for each date. The constructor
 * compares the start of the pattern with a table of signs and copies what matches none of them. It
 * also settles there what an `m` means, so that formatting needs no context. `ToText` reads the
 * parts of the date into a `Moment` and writes each item as a literal, a name or a number.
 */
#include "util/values/dateformat.h"

#include "util/values/date.h"
#include "util/values/format.h"
#include "util/values/value.h"

#include <algorithm>

namespace Values {

namespace {

// `digits` is the least width of a number. Where `name` is set, that function supplies the text
// instead.
struct Sign {
    QStringView text;
    DateFormat::Part part;
    int digits = 1;
    QString (*name)(int) = nullptr;
};

/// A longer sign comes before the shorter ones that it begins with.
constexpr Sign Signs[] = {
    {u"dddd", DateFormat::Weekday, 0, WeekdayName},
    {u"ddd", DateFormat::Weekday, 0, ShortWeekdayName},
    {u"dd", DateFormat::Day, 2},
    {u"d", DateFormat::Day},
    {u"mmmm", DateFormat::Month, 0, MonthName},
    {u"mmm", DateFormat::Month, 0, ShortMonthName},
    {u"mm", DateFormat::Month, 2},
    {u"m", DateFormat::Month},
    {u"yyyy", DateFormat::Year, 4},
    {u"yy", DateFormat::YearOfCentury, 2},
    {u"hh", DateFormat::Hour, 2},
    {u"h", DateFormat::Hour},
    {u"nn", DateFormat::Minute, 2},
    {u"n", DateFormat::Minute},
    {u"ss", DateFormat::Second, 2},
    {u"s", DateFormat::Second},
    {u"ww", DateFormat::Week},
    {u"w", DateFormat::WeekdayFromSunday},
    {u"q", DateFormat::Quarter},
};

/// The parts of a date. QDate would work out each one anew, which is slow.
struct Moment {
    explicit Moment(const QDateTime& moment) : date(moment.date()), time(moment.time()) {
        date.getDate(&year, &month, &day);
    }

    QDate date;
    QTime time;
    int year;
    int month;
    int day;
};

int ValueOf(DateFormat::Part part, const Moment& moment) {
    switch (part) {
        case DateFormat::Literal:
            break;
        case DateFormat::Day:
            return moment.day;
        case DateFormat::Weekday:
            return moment.date.dayOfWeek();
        case DateFormat::WeekdayFromSunday:
            // QDate counts Monday as 1 and Sunday as 7; this gives Sunday 1, Monday 2 and Saturday
            // 7.
            return moment.date.dayOfWeek() % 7 + 1;
        case DateFormat::Week:
            return WeekOfYear(moment.date);
        case DateFormat::Month:
            return moment.month;
        case DateFormat::Quarter:
            // March gives 5 / 3 = 1, April 6 / 3 = 2 and December 14 / 3 = 4.
            return (moment.month + 2) / 3;
        case DateFormat::Year:
            return moment.year;
        case DateFormat::YearOfCentury:
            return moment.year % 100;
        case DateFormat::Hour:
            return moment.time.hour();
        case DateFormat::Minute:
            return moment.time.minute();
        case DateFormat::Second:
            return moment.time.second();
    }
    return 0;
}

// Writes the higher digits first by recursion, until the number is used up and `digits` places are
// filled: 5 with two digits becomes "05", and 2005 with one is still written in full. The number
// must not be negative.
void AppendNumber(int number, int digits, QString& text) {
    if (number >= 10 || digits > 1)
        AppendNumber(number / 10, digits - 1, text);
    text += QChar(u'0' + number % 10);
}

}  // namespace

DateFormat::DateFormat(QStringView pattern) {
    Part before = Literal;
    while (!pattern.empty()) {
        const auto sign = std::ranges::find_if(Signs, [pattern](const Sign& candidate) {
            return pattern.startsWith(candidate.text, Qt::CaseInsensitive);
        });
        if (sign == std::end(Signs)) {
            // `before` keeps its value here, so the colon in "HH:mm" does not hide the hours from
            // the minutes. `TakeLiteral` removes at least one character, so the loop ends.
            m_items.push_back({Literal, 0, nullptr, TakeLiteral(pattern)});
            continue;
        }
        pattern = pattern.sliced(sign->text.size());
        // Behind hours, `m` and `mm` mean minutes, but `mmm` remains the name of a month. "d MMMM"
        // gives "31 декабря", and "MMMM" alone gives "Декабрь".
        Item item{sign->part, sign->digits, sign->name};
        if (item.part == Month && !item.name && before == Hour)
            item.part = Minute;
        else if (item.name == MonthName && before == Day)
            item.name = MonthNameGenitive;
        before = item.part;
        m_items.push_back(item);
    }
}

QString DateFormat::ToText(const QDateTime& date) const {
    const Moment moment(date);
    QString text;
    text.reserve(20);
    for (const Item& item : m_items) {
        if (item.part == Literal)
            text += item.literal;
        else if (item.name)
            text += item.name(ValueOf(item.part, moment));
        else
            AppendNumber(ValueOf(item.part, moment), item.digits, text);
    }
    return text;
}

std::optional<QString> DateFormat::Apply(const QVariant& value) const {
    // An empty result makes `FormatPattern::Apply` show the value as plain text.
    const std::optional<QVariant> date = Convert(value, Ado::Date);
    if (!date)
        return {};
    return ToText(date->toDateTime());
}

}  // namespace Values
