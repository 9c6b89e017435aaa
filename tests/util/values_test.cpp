/*
 * Checks the rules by which loosely typed values are told apart, converted and ordered. Two tests
 * walk tables of cases, and nullopt in the last column means that the conversion or the comparison
 * must fail. PrintTo from the included helper makes QString values readable in failure messages.
 * The cases are independent, so a new rule needs only a new row.
 */
#include "util/values/date.h"
#include "util/values/value.h"
#include "util/values_print.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using Values::MakeDate;

// Null satisfies IsNull, Empty satisfies neither IsNull nor HasValue, and a text counts as a value
// even when it is a default QString.
TEST(Values, NullEmptyAndTheEmptyTextAreThreeThings) {
    EXPECT_TRUE(Values::IsNull(Values::Null()));
    EXPECT_FALSE(Values::IsNull(Values::Empty()));
    EXPECT_FALSE(Values::IsNull(QString()));
    EXPECT_TRUE(Values::HasValue(QString()));
    EXPECT_FALSE(Values::HasValue(Values::Empty()));
}

// Halves round to the even neighbour: 3,5 gives 4 and 2.5 gives 2. The text 9007199254740993 is
// 2^53 + 1, which a double cannot hold, so it has to be read as an integer. Day zero is
// 30.12.1899, so the number 33663 becomes 29.02.1992, while the same digits as text are refused.
TEST(Values, ConvertsOnlyWhatReadsAsTheType) {
    const std::tuple<QVariant, int, std::optional<QVariant>> cases[] = {
        {u"3,5"_s, Ado::Integer, 4},
        {2.5, Ado::Integer, 2},
        {true, Ado::Integer, -1},
        {3e9, Ado::Integer, std::nullopt},
        {40'000, Ado::SmallInt, std::nullopt},
        {u"9007199254740993"_s, Ado::BigInt, 9007199254740993LL},
        {0x1p63, Ado::BigInt, std::nullopt},
        {u""_s, Ado::Double, std::nullopt},
        {std::nan(""), Ado::Double, std::nullopt},
        {QByteArray("5"), Ado::Double, std::nullopt},
        {0.123456, Ado::Currency, 0.1235},
        {1e15, Ado::Currency, std::nullopt},
        {u"true"_s, Ado::Boolean, true},
        {u"Нет"_s, Ado::Boolean, false},
        {u"0"_s, Ado::Boolean, false},
        {5, Ado::Boolean, true},
        {u"слово"_s, Ado::Boolean, std::nullopt},
        {MakeDate(1992, 2, 29), Ado::VarWChar, u"29.02.1992"_s},
        {MakeDate(1992, 2, 29, 10, 15), Ado::VarWChar, u"29.02.1992 10:15:00"_s},
        {MakeDate(1899, 12, 30, 10, 15), Ado::VarWChar, u"10:15:00"_s},
        {true, Ado::VarWChar, u"True"_s},
        {61.5, Ado::VarWChar, u"61,5"_s},
        {u"29.02.1992"_s, Ado::Date, MakeDate(1992, 2, 29)},
        {u"вчера"_s, Ado::Date, std::nullopt},
        {u"33663"_s, Ado::Date, std::nullopt},
        {33663, Ado::Date, MakeDate(1992, 2, 29)},
        {QDateTime(), Ado::Date, std::nullopt},
    };
    for (const auto& [value, type, converted] : cases)
        EXPECT_EQ(Values::Convert(value, type), converted)
            << value.toString().toStdString() << " to " << type;
    // Null converts to Null: the optional holds a value, unlike the nullopt of a failed
    // conversion.
    EXPECT_TRUE(Values::IsNull(*Values::Convert(Values::Null(), Ado::Boolean)));
}

// Two texts compare as texts without regard to case, so "10" comes before "9", but against the
// number 9 it is the greater. True equals 1 yet sorts before false. Null sorts before -5 and ties
// with Empty.
TEST(Values, ComparesByTheTypeOfTheOtherSide) {
    const std::tuple<QVariant, QVariant, std::optional<int>> cases[] = {
        {u"10"_s, 9, 1},
        {u"10"_s, u"9"_s, -1},
        {u"РЖЕВ"_s, u"Ржев"_s, 0},
        {MakeDate(2024, 3, 5), u"05.03.2024"_s, 0},
        {MakeDate(2024, 3, 5), 45'000.5, 1},
        {true, 1, 0},
        {true, u"Да"_s, 0},
        {true, false, -1},
        {9007199254740993LL, 9007199254740992LL, 1},
        {Values::Null(), -5, -1},
        {Values::Null(), Values::Empty(), 0},
        {u"слово"_s, 5, std::nullopt},
        {u""_s, MakeDate(2024, 3, 5), std::nullopt},
        {std::nan(""), 5, std::nullopt},
    };
    for (const auto& [left, right, order] : cases) {
        const std::string name =
            left.toString().toStdString() + " | " + right.toString().toStdString();
        EXPECT_EQ(Values::Compare(left, right), order) << name;
        // Swapping the sides must flip the sign, 1 to -1, and leave 0 and nullopt as they are.
        EXPECT_EQ(Values::Compare(right, left), order ? std::optional(-*order) : order) << name;
    }
}
