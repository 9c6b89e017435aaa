/*
 * Tests the generator behind the demonstration data: the phrases with choices in them, and whole
 * practices made for many different days.
 */
#include "demo/practice.h"

#include "demo/phrase.h"
#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Phrase, ChoosesAndCountsAndKnowsWhoItIsToldOf) {
    Demo::Dice dice(1);
    QSet<QString> told;
    // Two hundred throws must produce all four outcomes, two endings times two numbers, and
    // nothing else.
    for (int i = 0; i < 200; ++i)
        told += Demo::Phrase(u"<Пришёл|Пришла{| сама}>, {7..8} %", dice, true);
    EXPECT_EQ(told, QSet<QString>({u"Пришла, 7 %"_s, u"Пришла сама, 7 %"_s, u"Пришла, 8 %"_s,
                                   u"Пришла сама, 8 %"_s}));
    EXPECT_EQ(Demo::Phrase(u"<Пришёл|Пришла>", dice, false), u"Пришёл");
}

/// The program may be started for the first time on any day.
TEST(Practice, CanBeMadeOnAnyDay) {
    // 977 days are 139 weeks and 4 days, so the start moves through all weekdays as well as the
    // seasons.
    for (QDate today(2024, 2, 29); today.year() < 2070; today = today.addDays(977)) {
        SCOPED_TRACE(today.toString(Qt::ISODate).toStdString());
        size_t exams = 0;
        for (const Demo::Patient& patient : Demo::MakePractice(today)) {
            exams += patient.exams.size();
            // Must come before front() and back(), which are undefined on an empty list.
            ASSERT_FALSE(patient.exams.empty());
            ASSERT_LE(patient.registered, patient.exams.front().time.date());
            ASSERT_LT(patient.exams.back().time.date(), today);
            ASSERT_GT(patient.registered, patient.person.born);
        }
        EXPECT_TRUE(1700 < exams && exams < 2400) << exams;
    }
}
