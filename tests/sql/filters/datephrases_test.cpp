#include "sql/filters/datephrases.h"

#include "util/values/clock.h"
#include "util/values/date.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct Case {
    QString op;
    QString value;
    QString sql;
    QString format = {};
};

QString Written(const Case& each) {
    return BuildDatePhraseCondition(*FilterOperator::Find(each.op), each.value, each.format)
        .Sql(u"Visit"_s);
}

/// On Wednesday, 6 March 2024.
struct DatePhrases : testing::Test {
    Values::ClockForTests clock{Values::MakeDate(2024, 3, 6, 14, 7)};
};

}  // namespace

TEST_F(DatePhrases, AreReckonedFromToday) {
    const Case cases[] = {
        {u"="_s, u"now"_s, u"(Visit >= #2024-03-06 14:07:00# AND Visit < #2024-03-06 14:08:00#)"_s},
        {u">="_s, u"Сегодня"_s, u"Visit >= #2024-03-06#"_s},
        {u"="_s, u"Вчера"_s, u"(Visit >= #2024-03-05# AND Visit < #2024-03-06#)"_s},
        {u"="_s, u"Текущая неделя"_s, u"(Visit >= #2024-03-04# AND Visit < #2024-03-11#)"_s},
        {u"<>"_s, u"Следующая неделя"_s, u"NOT (Visit >= #2024-03-11# AND Visit < #2024-03-18#)"_s},
        {u"<"_s, u"Текущая неделя"_s, u"Visit < #2024-03-04#"_s},
        {u">"_s, u"Текущая неделя"_s, u"Visit >= #2024-03-11#"_s},
        {u"LIKE"_s, u"текущая неделя"_s, u"(Visit >= #2024-03-04# AND Visit < #2024-03-11#)"_s},
        {u"="_s, u"Прошлый месяц"_s, u"(Visit >= #2024-02-01# AND Visit < #2024-03-01#)"_s},
        {u"="_s, u"Месяц после следующего"_s,
         u"(Visit >= #2024-05-01# AND Visit < #2024-06-01#)"_s},
        {u"="_s, u"Следующий месяц любого года"_s, u"FORMAT(Visit, 'MM') = '04'"_s},
        {u"="_s, u"Текущая дата и месяц любого года"_s, u"FORMAT(Visit, 'MM-dd') = '03-06'"_s},
        {u"<>"_s, u"Прошлый год"_s, u"NOT (Visit >= #2023-01-01# AND Visit < #2024-01-01#)"_s},
        {u"="_s, u"Прошлая среда и неделя"_s, u"0 = 1"_s},
    };
    for (const Case& each : cases)
        EXPECT_EQ(Written(each).toStdString(), each.sql.toStdString()) << each.value.toStdString();
}

TEST_F(DatePhrases, AMonthBackFromThe31stIsItsLastDay) {
    clock.Set(Values::MakeDate(2024, 3, 31));
    EXPECT_EQ(Written({u"="_s, u"Прошлый месяц"_s, {}}),
              u"(Visit >= #2024-02-01# AND Visit < #2024-03-01#)"_s);
}

TEST_F(DatePhrases, TypedDatesAreComparedAsTyped) {
    const Case cases[] = {
        {u"="_s, u""_s, u"Visit IS NULL"_s},
        {u"NOT LIKE"_s, u""_s, u"Visit IS NOT NULL"_s},
        {u"Не содержит"_s, u""_s, u"0 = 1"_s},
        {u">="_s, u""_s, u"TRUE"_s},
        {u"="_s, u"05.03.2024"_s, u"(Visit >= #2024-03-05# AND Visit < #2024-03-06#)"_s},
        {u"="_s, u"05.03.29"_s, u"(Visit >= #2029-03-05# AND Visit < #2029-03-06#)"_s},
        {u"="_s, u"05.03.2024 10:30"_s,
         u"(Visit >= #2024-03-05 10:30:00# AND Visit < #2024-03-05 10:31:00#)"_s},
        {u"="_s, u"05.03.2024 10:30:15"_s, u"Visit = #2024-03-05 10:30:15#"_s},
        {u"="_s, u"5.3.2024"_s, u"(Visit >= #2024-03-05# AND Visit < #2024-03-06#)"_s},
        {u"<"_s, u"1.1 9:30"_s, u"0 = 1"_s},
        {u">"_s, u"10:30"_s, u"FORMAT(Visit, 'HH:mm') > '10:30'"_s},
        {u">"_s, u"9:30"_s, u"FORMAT(Visit, 'HH:mm') > '09:30'"_s},
        {u"="_s, u"2023"_s, u"(Visit >= #2023-01-01# AND Visit < #2024-01-01#)"_s},
        {u"LIKE"_s, u"05.03%"_s, u"Visit LIKE '05.03%'"_s},
        {u">="_s, u"05,03,2024 г."_s, u"Visit >= #2024-03-05#"_s},
        {u"="_s, u"abc"_s, u"0 = 1"_s},
        {u"="_s, u"05.03.24"_s, u"(Visit >= #2024-03-05# AND Visit < #2024-03-06#)"_s,
         u"dd.MM.yy"_s},
        {u"="_s, u"31.02.24"_s, u"0 = 1"_s, u"dd.MM.yy"_s},
        {u"="_s, u"03.2024"_s, u"FORMAT(Visit, 'MM.yyyy') = '03.2024'"_s, u"MM.yyyy"_s},
    };
    for (const Case& each : cases)
        EXPECT_EQ(Written(each).toStdString(), each.sql.toStdString()) << each.value.toStdString();
}
