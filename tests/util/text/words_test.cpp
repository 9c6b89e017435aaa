/*
 * Checks finding, replacing and picking out words in SQL and expressions. ContainsWord sees a
 * boundary in whatever is not a letter, digit or underscore; FindNextWholeWord is stricter about
 * the character in front. Taking a name from the start or end of a text gives an empty string when
 * no name stands there.
 */
#include "util/text/words.h"

#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST(Words, AreBoundedByAnythingButLettersDigitsAndUnderscores) {
    struct {
        const char* name;
        QStringView text, word;
        bool matchCase, expected;
    } const cases[] = {
        {"the whole text", u"Price", u"price", false, true},
        {"letter case counts", u"Price", u"price", true, false},
        {"a name in brackets", u"[Price]*2", u"Price", true, true},
        {"part of a longer name", u"Price_2 + OldPrice", u"Price", true, false},
        {"ё is a letter", u"ёлка", u"лка", true, false},
        {"a later occurrence", u"Prices, Price", u"Price", true, true},
        {"no word", u"Price", u"", true, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ContainsWord(c.text, c.word, c.matchCase), c.expected) << c.name;
    // The mid after @ (at 2) and the one after the hyphen (at 8) are passed over, so neither sign
    // ends a word here; MID at 12 fits although its letter case differs.
    EXPECT_EQ(FindNextWholeWord(u"@mid a-mid MID(x)", u"Mid"), 12);
}

TEST(Words, AreReplacedAndRemoved) {
    // The single blank in "a a" bounds both words; a match that used it up would miss the second.
    // Reserved names also come back in a fixed spelling: order becomes [Order].
    CheckTexts({
        {"neighbours share a blank", ReplaceWholeWord(u"a a ba"_s, u"a", u"aa"), u"aa aa ba"_s},
        {"blanks close up", RemoveWholeWords(u"1 12 12 2"_s, true, {u"12"_s}), u"1 2"_s},
        {"lower case", LowerCaseWords(u"SELECT a FROM b"_s, {u"SELECT "_s, u" FROM "_s}),
         u"select a from b"_s},
        {"the shape of a date", MaskWordChars(u"5 мая, 10:30"_s, u'?'), u"? ???, ??:??"_s},
        {"reserved names", BracketReservedFieldNames(u"SELECT date, a.Type, a.order FROM b"_s),
         u"SELECT [Date], a.[Type], a.[Order] FROM b"_s},
    });
}

TEST(Words, AreTakenFromTheirPlace) {
    // The marker xxxx finds BirthXxxx in spite of its letter case. GetLastWord falls back to the
    // trimmed text when that ends in a sign, as in "a =".
    CheckTexts({
        {"round a marker", GetWordContaining(u"LEFT(BirthXxxx, 4)"_s, u"xxxx"), u"BirthXxxx"_s},
        {"without it", GetWordContaining(u"LEFT(a, 4)"_s, u"xxxx"), u""_s},
        {"the last one", GetLastWord(u"AND [t].[Дата-1] "_s, u"[]"), u"[Дата-1]"_s},
        {"nothing but signs", GetLastWord(u" a = "_s), u"a ="_s},
        {"leading, in brackets", GetLeadingName(u" [Цена 1] > 2"_s), u"Цена 1"_s},
        {"leading, bare", GetLeadingName(u"Price2*2"_s), u"Price2"_s},
        {"a number is no name", GetLeadingName(u"2*Price"_s), u""_s},
        {"only in brackets", GetLeadingName(u"Price*2"_s, true), u""_s},
        {"trailing, in brackets", GetTrailingName(u"[a] & [b c]"_s), u"b c"_s},
        {"trailing, bare", GetTrailingName(u"2*Price"_s), u"Price"_s},
        {"a call is no name", GetTrailingName(u"Now()"_s), u""_s},
    });
}
