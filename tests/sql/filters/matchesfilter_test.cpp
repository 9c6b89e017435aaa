/*
 * Checks the comparison of a value in memory with a filter's operator and value, done without a
 * database. The field's type decides how both sides are understood.
 */
#include "sql/filters/matchesfilter.h"

#include "util/values/date.h"
#include "util/values/value.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// That it finds the same rows as SQL is tested where there is a database.

TEST(MatchesFilter, TakesValuesForTypedTexts) {
    const FilterField paid{.type = Ado::Boolean};
    EXPECT_TRUE(MatchesFilter(true, u" = "_s, true, paid));
    // A typed word has to match as the value itself does.
    EXPECT_TRUE(MatchesFilter(true, u"="_s, u"да"_s, paid));

    const FilterField visit{.type = Ado::Date};
    const QDateTime moment = Values::MakeDate(2024, 3, 5, 10, 30);
    EXPECT_TRUE(MatchesFilter(moment, u"<"_s, moment.addSecs(1), visit));
    EXPECT_FALSE(MatchesFilter(moment, u"<"_s, moment, visit));
    // On a date column 0 equals 0, yet it is not earlier than a real moment, so it is not ordered
    // like a day number.
    EXPECT_TRUE(MatchesFilter(0, u"="_s, 0, visit));
    EXPECT_FALSE(MatchesFilter(moment, u"="_s, 0, visit));
    EXPECT_FALSE(MatchesFilter(0, u"<"_s, moment, visit));
}

TEST(MatchesFilter, ConditionsOnOtherFieldsNeverHold) {
    const FilterField visit{.name = u"Visit"_s, .type = Ado::Date, .columns = {u"Paid"_s}};
    // The date alone would match. The rest asks about Paid, whose value the call does not receive,
    // so the answer is no.
    EXPECT_FALSE(
        MatchesFilter(Values::MakeDate(2024, 3, 5), u"="_s, u"05.03.2024 OR Paid = 1"_s, visit));
}
