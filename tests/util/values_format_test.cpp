/*
 * Checks how Values::Format turns a value and a pattern into text. The pattern may be a named
 * format, digit places with plain text round them, sections parted by semicolons, or date parts. A
 * value that does not suit it is no error: texts are first read as a date or number, and what does
 * not read is shown as it is.
 */
#include "util/values/date.h"
#include "util/values/format.h"
#include "util/values/value.h"
#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using Values::MakeDate;

namespace {

struct Case {
    QVariant value;
    QString pattern;
    QString text;
};

void Check(std::initializer_list<Case> cases) {
    for (const auto& [value, pattern, text] : cases)
        EXPECT_EQ(Values::Format(value, pattern), text) << pattern.toStdString();
}

}  // namespace

TEST(Format, Numbers) {
    // As a double, 2.675 lies slightly below itself, so 2,68 shows that rounding goes by the
    // decimal digits. -0.001 rounds to zero and loses its minus sign. true counts as -1.
    Check({
        {1234.5, u"Standard"_s, u"1\u00A0234,50"_s},
        {1234567.5, u"currency"_s, u"1\u00A0234\u00A0567,50р."_s},
        {-1234.5, u"Currency"_s, u"-1\u00A0234,50р."_s},
        {0.125, u"Percent"_s, u"12,50%"_s},
        {0.575, u"0%"_s, u"58%"_s},
        {0, u"Percent"_s, u"0,00%"_s},
        {0.1, u""_s, u"0,1"_s},
        {1e20, u"General Number"_s, u"1E+20"_s},
        {1234.5, u"###,###0.000"_s, u"1\u00A0234,500"_s},
        {2.675, u"0.00"_s, u"2,68"_s},
        {-0.001, u"0.00"_s, u"0,00"_s},
        {0.1, u"0.00000000000000000000"_s, u"0,10000000000000000000"_s},
        {5, u"0.##"_s, u"5"_s},
        {0.5, u"#.##"_s, u",5"_s},
        {12.5, u".0"_s, u"12,5"_s},
        {7, u"000"_s, u"007"_s},
        {true, u"0"_s, u"-1"_s},
    });
}

TEST(Format, TextAroundTheDigits) {
    // Digits fill the # places from the right: 4951234567 gives 67, 45, 123 and 495. Sections
    // serve positive, negative and zero values in turn, so true, being -1, takes the second.
    Check({
        {5.5, u"0.0 кг."_s, u"5,5 кг."_s},
        {5, u"\"дней: \"0"_s, u"дней: 5"_s},
        {5, u"\\#0"_s, u"#5"_s},
        {4951234567.0, u"(###) ###-##-##"_s, u"(495) 123-45-67"_s},
        {-5, u"0;(0)"_s, u"(5)"_s},
        {0, u"0;(0);нет"_s, u"нет"_s},
        {true, u";Да;Нет"_s, u"Да"_s},
        {5, u"0\""_s, u"5"_s},
        {5, u"0\\"_s, u"5\\"_s},
    });
}

TEST(Format, Dates) {
    const QDateTime date = MakeDate(2024, 3, 6, 14, 7, 9);
    // mm means the month after yyyy but the minutes after hh. The month name is in the genitive
    // after a day (6 марта) and in the nominative without one (Март).
    Check({
        {date, u"yyyy-MM-dd hh:mm"_s, u"2024-03-06 14:07"_s},
        {date, u"yyyy-mm-dd hh_mm"_s, u"2024-03-06 14_07"_s},
        {date, u"HH:mm:ss"_s, u"14:07:09"_s},
        {date, u"Short Date"_s, u"06.03.2024"_s},
        {date, u"dd.MM.yy, dddd"_s, u"06.03.24, среда"_s},
        {date, u"d MMMM yyyy \"г.\""_s, u"6 марта 2024 г."_s},
        {date, u"MMMM yy, ddd"_s, u"Март 24, Ср"_s},
        {date, u"h:n d.m"_s, u"14:7 6.3"_s},
        {date, u"ww w q"_s, u"10 4 1"_s},
        {date, u"Long Date"_s, u"6 марта 2024"_s},
        {date, u"ddddd"_s, u"06.03.2024"_s},
        {MakeDate(2024, 12, 31), u"ww"_s, u"53"_s},
        {Values::ToDayNumber(date), u"MM-dd"_s, u"03-06"_s},
    });
}

TEST(Format, ReadsTextsFirstAndKeepsWhatDoesNotRead) {
    // 1e300 lies beyond the range of dates, so the date pattern gives way to the plain number.
    Check({
        {u"06.03.2024"_s, u"MM-dd"_s, u"03-06"_s},
        {u"1234,5"_s, u"Standard"_s, u"1\u00A0234,50"_s},
        {u"не дата"_s, u"MM-dd"_s, u"не дата"_s},
        {u"0012345"_s, u""_s, u"0012345"_s},
        {1e300, u"dd.MM.yyyy"_s, u"1E+300"_s},
        {true, u"Да/Нет"_s, u"Да"_s},
        {u"Нет"_s, u"Да/Нет"_s, u"Нет"_s},
        {Values::Null(), u"Standard"_s, u""_s},
        {Values::Empty(), u"Да/Нет"_s, u""_s},
    });
}
