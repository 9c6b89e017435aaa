/*
 * Checks that text order and LIKE give one answer whichever form of text they get. compareText
 * takes QString or UTF-8 bytes, and AppendSortKey writes a key whose plain byte order must agree
 * with both; nested loops compare the three over all pairs of texts. LikePattern is likewise asked
 * about QString and UTF-8. Letter case does not count.
 */
#include "util/values/compare.h"
#include "util/values/like.h"

#include <algorithm>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using Values::LikePattern;

namespace {

// Brings an order to -1, 0 or 1, because std::string::compare promises only the sign.
int Sign(int order) {
    return (order > 0) - (order < 0);
}

std::string SortKey(std::string_view text) {
    // AppendSortKey adds to the string it is given, so the key has to start empty.
    std::string key;
    Values::AppendSortKey(text, key);
    return key;
}

}  // namespace

// Indexes, sorts, filters and group breaks each take another road; one that differs loses rows.
TEST(TextOrder, AllRoadsAgree) {
    // The position in the array is the expected order, so a new text has to go in its right place.
    // ё is a letter of its own after е: Ель stands before ёлка, though ь follows к. U+FFFF stands
    // before U+1F600, whose first UTF-16 unit, 0xD83D, is smaller, so comparing bare units would
    // fail.
    const QString ascending[] = {
        u""_s,    u"\0"_s,     u" "_s,          u"10"_s,         u"9"_s, u"_a"_s,     u"a"_s,
        u"ab"_s,  u"k"_s,      u"Z"_s,          u"«Ромашка»"_s,  u"É"_s, u"Абель"_s,  u"Е"_s,
        u"Ель"_s, u"ёлка"_s,   u"Ёлкин"_s,      u"Жук"_s,        u"Я"_s, u"яблоко"_s, u"Ђ"_s,
        u"№ 5"_s, u"\uFFFF"_s, u"\U0001F600"_s, u"\U0001F601"_s,
    };
    for (const QString& left : ascending) {
        for (const QString& right : ascending) {
            // Both references point into one array, so comparing addresses compares positions: an
            // earlier left gives 0 - 1 = -1.
            const int order = Sign(int(&left > &right) - int(&left < &right));
            const std::string leftBytes = left.toStdString();
            const std::string rightBytes = right.toStdString();
            const std::string both = leftBytes + " | " + rightBytes;
            EXPECT_EQ(Values::compareText(left, right), order) << both;
            EXPECT_EQ(Values::compareText(std::string_view(leftBytes), rightBytes), order) << both;
            EXPECT_EQ(Sign(SortKey(leftBytes).compare(SortKey(rightBytes))), order) << both;
        }
    }
}

TEST(TextOrder, LetterCaseDoesNotCount) {
    EXPECT_TRUE(Values::SameText(u"РЖЕВ, ул. Ёлочная, ÉÀ", u"ржев, УЛ. ёЛОЧНАЯ, éà"));
    EXPECT_EQ(SortKey("РЖЕВ, ул. Ёлочная, ÉÀ"), SortKey("ржев, УЛ. ёЛОЧНАЯ, éà"));
}

TEST(TextOrder, SpoiltTextsHaveAPlaceToo) {
    // These are cut sequences, stray bytes and an encoded surrogate. The conversion to QString
    // puts replacement characters in their place, and the roads over bytes must arrive at the same
    // order.
    const std::string spoilt[] = {"\xD0",         "a\xD0",        "\x80\x80",
                                  "\xED\xA0\x80", "\xF0\x9F\x98", "\xFF"};
    for (const std::string& left : spoilt) {
        for (const std::string& right : spoilt) {
            const int order =
                Values::compareText(QString::fromStdString(left), QString::fromStdString(right));
            EXPECT_EQ(Values::compareText(std::string_view(left), right), order);
            EXPECT_EQ(Sign(SortKey(left).compare(SortKey(right))), order);
        }
    }
    const QString lone(QChar(0xD800));
    // A lone surrogate has no valid UTF-8 form, so the round trip changes it; the order must not
    // notice.
    EXPECT_EQ(Values::compareText(lone, QString::fromUtf8(lone.toUtf8())), 0);
}

TEST(Like, MatchesAsTheDatabaseDoes) {
    // [А-Я] holds ё because ranges follow the text order, whereas [а-е] ends just before ё. In the
    // emoji row _ takes one character made of two UTF-16 units or four UTF-8 bytes.
    const struct {
        QString pattern;
        QString text;
        bool matches;
    } cases[] = {
        {u"%ван%"_s, u"ИВАНОВ"_s, true},
        {u"%ван%"_s, u"Ива"_s, false},
        {u"%рт%"_s, u"Пётр Артёмов"_s, true},
        {u"%№ 5%"_s, u"Дом № 5"_s, true},
        {u"рж%"_s, u"Ржев"_s, true},
        {u"рж"_s, u"Ржев"_s, false},
        {u"%.Caption"_s, u"tblMain.City.caption"_s, true},
        {u"%.Caption"_s, u"tblMain.City.Caption2"_s, false},
        {u"И_ан"_s, u"Иван"_s, true},
        {u"_"_s, u"\U0001F600"_s, true},
        {u"_"_s, u""_s, false},
        {u"%"_s, u""_s, true},
        {u""_s, u""_s, true},
        {u""_s, u"a"_s, false},
        {u"[0-9][0-9].FloatingEditor"_s, u"12.floatingeditor"_s, true},
        {u"[0-9][0-9].FloatingEditor"_s, u"1.FloatingEditor"_s, false},
        {u"Report[1-9]%"_s, u"Report0"_s, false},
        {u"%[!0-9.]%"_s, u"12.5"_s, false},
        {u"%[!0-9.]%"_s, u"12,5"_s, true},
        {u"[tq][bd][lf]%.%"_s, u"qdfMain.Sort"_s, true},
        {u"[А-Я]%"_s, u"ёлка"_s, true},
        {u"[а-е]"_s, u"Ё"_s, false},
        {u"100[%]"_s, u"100%"_s, true},
        {u"100[%]"_s, u"1000"_s, false},
        {u"[_][[]%]"_s, u"_[a]"_s, true},
        {u"*?#"_s, u"*?#"_s, true},
        {u"*"_s, u"a"_s, false},
        {u"[a"_s, u"[A"_s, true},
        {u"a[]b"_s, u"ab"_s, true},
        {u"[!]"_s, u"!"_s, true},
        {u"[a-]"_s, u"-"_s, true},
        {u"[c-a]"_s, u"b"_s, true},
    };
    for (const auto& [pattern, text, matches] : cases) {
        const std::string name = pattern.toStdString() + " on " + text.toStdString();
        EXPECT_EQ(LikePattern(pattern).Matches(text), matches) << name;
        EXPECT_EQ(LikePattern(pattern).Matches(text.toStdString()), matches) << name;
    }
}

// Tried naively, each run doubles the time: this would not end.
TEST(Like, ManyRunsStayFast) {
    // The text holds only a, so the final %b cannot fit, however the forty runs before it are
    // stretched.
    QString pattern;
    for (int i = 0; i < 40; ++i)
        pattern += u"%a"_s;
    EXPECT_FALSE(LikePattern(pattern + u"%b"_s).Matches(QString(5000, u'a')));
}
