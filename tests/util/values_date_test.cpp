/*
 * Checks the reading of dates from text, their day numbers and the clock that tests can set. Day 0
 * is 30.12.1899 and the time is a fraction of a day, so a date and its number turn into each other
 * without loss down to the second. What is no date between the years 100 and 9999 comes out as
 * nullopt, an invalid QDateTime or NaN, depending on the function.
 */
#include "util/values/clock.h"
#include "util/values/date.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using Values::MakeDate;

TEST(Dates, ReadAsPeopleTypeThem) {
    const Values::ClockForTests clock(MakeDate(2024, 3, 6, 14, 7));
    // The clock supplies the year of 31.12 10:30. 12.31.2005 is read month first because there is
    // no month 31, but 12.05 alone is no date, as it may just as well be a number.
    const std::pair<QString, std::optional<QDateTime>> cases[] = {
        {u"5.3.2024"_s, MakeDate(2024, 3, 5)},
        {u"05/03/29"_s, MakeDate(2029, 3, 5)},
        {u"05-03-30"_s, MakeDate(1930, 3, 5)},
        {u"12.31.2005"_s, MakeDate(2005, 12, 31)},
        {u" 2024-03-05  10:30 "_s, MakeDate(2024, 3, 5, 10, 30)},
        {u"31 декабря 2005"_s, MakeDate(2005, 12, 31)},
        {u"1 МАЯ 05 9:05:07"_s, MakeDate(2005, 5, 1, 9, 5, 7)},
        {u"31.12 10:30"_s, MakeDate(2024, 12, 31, 10, 30)},
        {u"10:30:15"_s, MakeDate(1899, 12, 30, 10, 30, 15)},
        {u"12.05"_s, std::nullopt},
        {u"12"_s, std::nullopt},
        {u"38352"_s, std::nullopt},
        {u"05.03.2024г"_s, std::nullopt},
        {u"05.03/2024"_s, std::nullopt},
        {u"30.02.2024"_s, std::nullopt},
        {u"01.01.0099"_s, std::nullopt},
        {u"05.03.20245"_s, std::nullopt},
        {u"05.03.2024 25:00"_s, std::nullopt},
        {u"05.03.2024 10"_s, std::nullopt},
        {u"10:5"_s, std::nullopt},
        {u":"_s, std::nullopt},
        {u""_s, std::nullopt},
    };
    for (const auto& [text, date] : cases)
        EXPECT_EQ(Values::ReadDate(text), date) << text.toStdString();
}

// A stored time is found by "=": the same second has to be the same double.
TEST(Dates, AreOneNumberWhateverRoadTheyCameBy) {
    for (const QDateTime& date :
         {MakeDate(2024, 3, 6, 14, 7, 9), MakeDate(1850, 1, 1, 18), MakeDate(1899, 12, 29, 6),
          MakeDate(100, 1, 1), MakeDate(9999, 12, 31, 23, 59, 59)}) {
        const double number = Values::ToDayNumber(date);
        EXPECT_EQ(Values::FromDayNumber(number), date);
        EXPECT_EQ(Values::RoundToSecond(number), number);
        // 3e-6 of a day is about 0.26 s, less than half a second, so the number falls back to the
        // same second.
        EXPECT_EQ(Values::RoundToSecond(number + 3e-6), number);
        EXPECT_EQ(Values::ToDayNumber(date.addMSecs(300)), number);
    }
    // Day -1 plus half a day: before day 0 the fraction still runs forward.
    EXPECT_EQ(Values::ToDayNumber(MakeDate(1899, 12, 29, 12)), -0.5);
    // 0.3 of a day is 7.2 hours, that is 7:12; the tiny error of 0.1 + 0.2 has to vanish.
    EXPECT_EQ(Values::RoundToSecond(0.1 + 0.2), Values::ToDayNumber(MakeDate(1899, 12, 30, 7, 12)));
}

TEST(Dates, BeyondTheirYearsAreNone) {
    // The first two are the day before 1.1.100 and the day after 31.12.9999.
    for (const double number : {-657'435.0, 2'958'466.0, 1e300, HUGE_VAL, std::nan("")})
        EXPECT_FALSE(Values::FromDayNumber(number).isValid()) << number;
    EXPECT_FALSE(MakeDate(99, 1, 1).isValid());
    EXPECT_FALSE(MakeDate(2024, 2, 30).isValid());
    EXPECT_FALSE(MakeDate(2024, 1, 1, 24).isValid());
    EXPECT_TRUE(std::isnan(Values::ToDayNumber(QDateTime())));
}

TEST(Dates, TheClockOfATestGivesWay) {
    {
        Values::ClockForTests clock(MakeDate(2024, 3, 6, 14, 7, 9));
        EXPECT_EQ(Values::Now(), MakeDate(2024, 3, 6, 14, 7, 9));
        clock.Set(MakeDate(2024, 3, 7, 1));
        EXPECT_EQ(Values::Today(), MakeDate(2024, 3, 7));
    }
    const QDateTime now = Values::Now();
    // The clock object ended with the block, so real time is back, later than the times set above.
    EXPECT_GT(now, MakeDate(2024, 3, 8));
    EXPECT_EQ(now.timeSpec(), Qt::UTC);
    EXPECT_EQ(now.time().msec(), 0);
}
