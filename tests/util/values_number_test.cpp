/*
 * Checks reading, rounding, printing and summing numbers. ReadNumber gives nullopt unless the
 * whole text is a number, while Val takes what it can from the front and falls back to 0. Rounding
 * and printing go by the decimal digits a person sees, not by the binary value. MoneySum and
 * CompensatedSum keep long sums from drifting.
 */
#include "util/values/number.h"
#include "util/values/value.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

using namespace Qt::StringLiterals;

TEST(Numbers, ReadAsPeopleTypeThem) {
    // Blanks may part only groups of three digits, so "12 34" and "1234 567" are refused. 1e999 is
    // too large for a double.
    const std::pair<QString, std::optional<double>> cases[] = {
        {u"12"_s, 12},
        {u"+5,"_s, 5},
        {u"-1 234,5"_s, -1234.5},
        {u"1\u00A0234\u00A0567"_s, 1234567},
        {u" 3.25 "_s, 3.25},
        {u"12.05"_s, 12.05},
        {u"1,5E+20"_s, 1.5e20},
        {u",5"_s, 0.5},
        {u""_s, std::nullopt},
        {u"-"_s, std::nullopt},
        {u","_s, std::nullopt},
        {u"1,2,3"_s, std::nullopt},
        {u"1 2 a"_s, std::nullopt},
        {u"12 34"_s, std::nullopt},
        {u"1234 567"_s, std::nullopt},
        {u"05.03.2024"_s, std::nullopt},
        {u"1e"_s, std::nullopt},
        {u"1e999"_s, std::nullopt},
        {u"inf"_s, std::nullopt},
    };
    for (const auto& [text, number] : cases)
        EXPECT_EQ(Values::ReadNumber(text), number) << text.toStdString();
}

TEST(Numbers, TheLeadingNumberKnowsOnlyThePoint) {
    // A comma ends the number, so 8,25 gives 8, but blanks between digits are skipped.
    const std::pair<QString, double> cases[] = {
        {u"40abc"_s, 40}, {u"8,25"_s, 8}, {u" 1 2.5x"_s, 12.5}, {u"-.5"_s, -0.5},
        {u"abc"_s, 0},    {u"+-5"_s, 0},  {u"nan"_s, 0},        {u""_s, 0},
    };
    for (const auto& [text, number] : cases)
        EXPECT_EQ(Values::Val(text), number) << text.toStdString();
}

TEST(Numbers, RoundHalfToEvenInTheDigitsThatPeopleSee) {
    // 2.675 lies midway between 2.67 and 2.68 and goes to the even 8; 1250 in hundreds goes to the
    // even 12.
    const std::tuple<double, int, double> cases[] = {
        {2.5, 0, 2},       {3.5, 0, 4},        {-2.5, 0, -2},
        {0.5, 0, 0},       {0.125, 2, 0.12},   {2.675, 2, 2.68},
        {1.005, 2, 1.0},   {-0.375, 2, -0.38}, {0.995, 2, 1.0},
        {9.96, 1, 10},     {1250, -2, 1200},   {0.004, 2, 0},
        {1e300, 2, 1e300}, {5e-324, 4, 0},     {1e15 + 0.5, 2, 1e15 + 0.5},
    };
    for (const auto& [number, decimals, rounded] : cases)
        EXPECT_EQ(Values::Round(number, decimals), rounded) << number;
    // EXPECT_EQ takes -0.0 and 0.0 as equal, so the sign needs a check of its own.
    EXPECT_FALSE(std::signbit(Values::Round(-0.004, 2)));
    EXPECT_TRUE(std::isnan(Values::Round(std::nan(""), 2)));
    EXPECT_EQ(Values::Round(1.5, std::numeric_limits<int>::max()), 1.5);
}

TEST(Numbers, ShowTheDigitsThatAPersonMeans) {
    const std::pair<double, QString> cases[] = {
        {0.1 + 0.2, u"0,3"_s}, {-61.5, u"-61,5"_s},     {1e20, u"1E+20"_s},
        {-0.0, u"0"_s},        {1.5e-9, u"1,5E-09"_s},  {999999999999999, u"999999999999999"_s},
        {1e15, u"1E+15"_s},    {0.00001, u"0,00001"_s},
    };
    for (const auto& [number, text] : cases) {
        EXPECT_EQ(Values::NumberToText(number), text) << text.toStdString();
        // Nearly equal is enough here: 0.1 + 0.2 prints as 0,3, which reads back as a neighbouring
        // double.
        EXPECT_DOUBLE_EQ(Values::ReadNumber(text).value(), number) << text.toStdString();
    }
}

TEST(Numbers, TenThousandPaymentsOfTenKopecksAreAThousand) {
    Values::MoneySum money;
    Values::CompensatedSum fractions;
    for (int i = 0; i < 10'000; ++i) {
        money.Add(0.1);
        fractions.Add(0.1);
    }
    // Plain addition would drift off 1000, because 0.1 has no exact binary form.
    EXPECT_EQ(money.Total(), 1000);
    EXPECT_EQ(money.Average(10'000), 0.1);
    EXPECT_EQ(fractions.Total(), 1000);
}

TEST(Numbers, MoneyStaysExact) {
    Values::MoneySum sum;
    sum.Add(499'999'999'999.9999);
    sum.Add(0.0001);
    EXPECT_EQ(sum.Total(), 500e9);
    sum.Add(-500e9);
    EXPECT_EQ(sum.Total(), 0);

    // 0.0001 and 0.0003 by two are halves of the last place: both go to the even one.
    sum.Add(0.0001);
    EXPECT_EQ(sum.Average(2), 0);
    sum.Add(0.0002);
    EXPECT_EQ(sum.Average(2), 0.0002);
    sum.Add(-0.0006);
    // The total is now -0.0003, and its half, -0.00015, goes to the even 2 just as above zero.
    EXPECT_EQ(sum.Average(2), -0.0002);
    // A count of 0 gives 0 instead of a division by zero.
    EXPECT_EQ(sum.Average(0), 0);
}
