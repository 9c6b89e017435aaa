/*
 * Pins down the wildcard patterns: a table of IsLike verdicts, a time limit, then searches and
 * changes that rely on where a match starts and how long it is. IsLike has to fit the text from
 * end to end, while the others look for a piece inside it. Positions count from 1, and 0 stands
 * for no match.
 */
#include "util/text/patterns.h"

#include "util/text/textcases.h"

#include <QElapsedTimer>

using namespace Qt::StringLiterals;

TEST(Patterns, MatchTheWholeText) {
    struct {
        const char* name;
        QStringView text, pattern;
        bool matchCase, expected;
    } const cases[] = {
        {"a star takes nothing", u"Ржев", u"*Ржев*", true, true},
        {"the last star gives way", u"abcbd", u"a*b?", true, true},
        {"nothing is left over", u"Ржевский", u"*Ржев", true, false},
        {"one digit", u"№ 7", u"№ #", true, true},
        {"letter case counts", u"РЖЕВ", u"рж*", true, false},
        {"Cyrillic without letter case", u"РЖЕВ", u"рж*", false, true},
        {"a range holds the codes between the letters", u"_", u"[A-z]", true, true},
        {"upper-cased, it holds letters only", u"_", u"[A-z]", false, false},
        {"а to я lacks ё", u"ё", u"[А-я]", true, false},
        {"outside a class", u"?", u"[!A-zА-я0-9_]", true, true},
        {"a minus sign at the end of a class", u"-", u"[0-9-]", true, true},
        {"brackets as characters", u"FORMULA:[Price] * 2", u"FORMULA:*[[]*[]]*", true, true},
        {"an open bracket stands for itself", u"a[b", u"a[*", true, true},
        {"an empty pattern", u"a", u"", true, false},
    };
    // Two rows rest on character codes: _ (0x5F) lies between Z (0x5A) and a (0x61), so [A-z]
    // holds it until upper-casing makes the range A-Z; ё (U+0451) lies after я (U+044F).
    for (const auto& c : cases)
        EXPECT_EQ(IsLike(c.text, c.pattern, c.matchCase), c.expected) << c.name;
    EXPECT_FALSE(IsLikeAny(u"a", true, {}));
}

TEST(Patterns, ManyStarsStayFast) {
    // With no b in the text, a matcher that tried each way of sharing the letters among the stars
    // would not finish in time.
    const QString text(20'000, u'a');
    QElapsedTimer timer;
    timer.start();
    EXPECT_FALSE(IsLike(text, u"*a*a*a*a*a*a*a*a*a*a*b"));
    EXPECT_LT(timer.elapsed(), 1000);
}

TEST(Patterns, AreFoundFromTheLeftAndTakeNoMoreThanTheyNeed) {
    const QString sql = u"PRINT(1) + INT(2) AND [Mid] > Mid"_s;
    EXPECT_EQ(FindPattern(sql, u"[!A-Z]INT("), 11) << "the character before counts";
    EXPECT_EQ(FindPattern(sql, u"INT(", false, 4), 12);
    EXPECT_EQ(FindPattern(sql, u"[!A-zА-я0-9_]MID[!A-zА-я0-9_]", false, 25), 31)
        << "a whole word at the end";
    EXPECT_EQ(FindPattern(sql, u"INT(", false, 100), 0);

    // The leftmost start wins over the shorter ab at 3, and the star stops at the first b: aab has
    // length 3, not the 6 of the whole rest.
    const TextMatch match = MatchPattern(u"xaab ab", u"a*b");
    EXPECT_EQ(match.position, 2);
    EXPECT_EQ(match.length, 3);
}

TEST(Patterns, ChangeTexts) {
    // A lone star is content with no characters, so abc has nothing to replace.
    CheckTexts({
        {"every match", ReplacePatternMatches(u"a1b2c3"_s, true, u"#", u"-"), u"a-b-c-"_s},
        {"two of them", ReplacePatternMatches(u"a1b2c3"_s, true, u"#", u"-", 2), u"a-b-c3"_s},
        {"a star alone", ReplacePatternMatches(u"abc"_s, true, u"*", u"-"), u"abc"_s},
        {"the text found, not the pattern", RemovePatternMatch(u"a1b2a1"_s, u"a#", true, 2),
         u"b2"_s},
        {"class and more", RemoveCharsLike(u"[Цена].Sum + 1"_s, u"[0-9A-zА-я. ]", u"[]"), u"+"_s},
    });
}
