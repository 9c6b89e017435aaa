#include "util/text/numbers.h"

#include "util/text/patterns.h"
#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST(Numbers, AreReadFromTexts) {
    EXPECT_EQ(TextToLong(u"1200,9"_s), 1200);
    EXPECT_EQ(TextToLong(u"12 шт."_s), 0);
    EXPECT_EQ(TextToLong(u"99999999999"_s), 0) << "does not fit";
    EXPECT_EQ(TextToDouble(u" 1\u00a0234,50р."_s), 1234.5) << "as a money cell shows it";

    struct {
        QString text;
        bool expected;
    } const flags[] = {
        {u"Да"_s, true}, {u"-1"_s, true},   {u"true"_s, true}, {u"2 раза"_s, true},
        {u"0"_s, false}, {u"Нет"_s, false}, {u""_s, false},    {u"может быть"_s, false},
    };
    for (const auto& flag : flags)
        EXPECT_EQ(TextToBoolean(flag.text), flag.expected) << flag.text.toStdString();
}

TEST(Numbers, AreTakenOutOfTexts) {
    CheckTexts({
        {"first run", GetFirstNumber(u"Sum12Calc3"_s), u"12"_s},
        {"signs inside, not behind", GetFirstNumber(u"v1.2.3. Новое"_s, u"."), u"1.2.3"_s},
        {"none", GetFirstNumber(u"Sum."_s, u"."), u""_s},
        {"at the end", GetTrailingNumber(u"Отчёт 1 2 "_s), u"2"_s},
        {"across blanks", GetTrailingNumber(u"Отчёт 1 2 "_s, true), u"12"_s},
    });
}

TEST(Numbers, RandomTextKeepsItsAlphabetAndLength) {
    for (int i = 0; i < 100; ++i) {
        EXPECT_TRUE(IsLike(RandomText(3, 3, true, false), u"[a-z][a-z][a-z]", true));
        const QString digits = RandomText(1, 2, false, true);
        EXPECT_TRUE(IsLikeAny(digits, true, {u"#"_s, u"##"_s})) << digits.toStdString();
    }
}
