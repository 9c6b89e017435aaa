/*
 * Checks putting marks round texts and taking them away again. A pair needs two separate marks, so
 * a lone apostrophe is not quoted and Unquote leaves it alone.
 */
#include "util/text/quote.h"

#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST(Quote, PutsTextsBetweenMarks) {
    CheckTexts({
        {"inner marks doubled", QuoteValue(u"д'Артаньян"_s), u"'д''Артаньян'"_s},
        {"empty", QuoteValue({}, u'"'), u"\"\""_s},
        {"empty as nothing", QuoteValue({}, u'"', true), u""_s},
        {"name in brackets", EncloseIfMissing(u"[a b]"_s, u"[", u"]"), u"[a b]"_s},
        {"one mark is no pair", EncloseIfMissing(u"'"_s, u"'", u"'"), u"'''"_s},
        {"trimmed", EncloseIfMissing(u" a "_s, u"[", u"]", true), u"[a]"_s},
    });
    EXPECT_TRUE(IsEnclosedOnce(u"<a>", u"<", u">"));
    // The text begins with < and ends with >, yet the first > closes the first pair before the
    // end.
    EXPECT_FALSE(IsEnclosedOnce(u"<a>;<b>", u"<", u">"));
    EXPECT_FALSE(IsQuoted(u"'"));
}

TEST(Quote, TakesMarksAway) {
    // RemoveEnclosing also drops a lone closing mark, which StripEnclosingChars keeps; in [a]+1
    // the bracket stays because its partner is not at the end.
    CheckTexts({
        {"enclosed", RemoveEnclosing(u"[a]"_s, u"[", u"]"), u"a"_s},
        {"half enclosed", RemoveEnclosing(u"a]"_s, u"[", u"]"), u"a"_s},
        {"other pairs stay", RemoveEnclosing(u"[a]+1"_s, u"[", u"]"), u"[a]+1"_s},
        {"only the left one", StripEnclosingChars(u"(a"_s, u"(", u")"), u"a"_s},
        {"only the right one", StripEnclosingChars(u"a)"_s, u"(", u")"), u"a)"_s},
        {"different marks", Unquote(u"'a\""_s), u"'a\""_s},
        {"one mark alone", Unquote(u"'"_s), u"'"_s},
        {"kinds of brackets", RemoveBracketChars(u"(a)<b>[c]"_s, {.round = true, .angle = true}),
         u"ab[c]"_s},
        {"a condition", UnbracketCondition(u"[a]=[b]"_s), u"a = b"_s},
    });
}
