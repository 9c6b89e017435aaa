#include "sql/filters/dateliterals.h"

#include "util/values/date.h"
#include "util/values/value.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(DateLiterals, AreWritten) {
    const QDateTime date = Values::MakeDate(2005, 3, 5, 14, 7, 9);
    EXPECT_EQ(ToSqlDateLiteral(date), u"#2005-03-05#"_s);
    EXPECT_EQ(ToSqlDateLiteral(date, QChar()), u"2005-03-05"_s);
    EXPECT_EQ(ToSqlDateTimeLiteral(date), u"#2005-03-05 14:07#"_s);
    EXPECT_EQ(ToSqlDateTimeLiteral(date, u'#', true), u"#2005-03-05 14:07:09#"_s);
}

TEST(DateLiterals, ReadWhatPeopleType) {
    EXPECT_EQ(ToSqlDateLiteral(u"05.03.25"_s), u"#2025-03-05#"_s);
    EXPECT_EQ(ToSqlDateLiteral(u" 03.25.2005\r\n 10:30 "_s), u"#2005-03-25#"_s);
    EXPECT_EQ(ToSqlDateTimeLiteral(u"5.3.2005 9:30"_s), u"#2005-03-05 09:30#"_s);
    EXPECT_EQ(ToSqlDateTimeLiteral(u"05.03.2005 10:30:15.25"_s), u"#2005-03-05 10:30#"_s);
    EXPECT_EQ(ToSqlDateTimeLiteral(u"05.03.2005 в обед"_s), u"#2005-03-05 00:00#"_s);
    for (const QVariant& none : {Values::Null(), Values::Empty(), QVariant(u""_s), QVariant(38416),
                                 QVariant(u"вчера или позже"_s)}) {
        EXPECT_EQ(ToSqlDateLiteral(none), u"NULL"_s);
        EXPECT_EQ(ToSqlDateTimeLiteral(none), u"NULL"_s);
    }
}
