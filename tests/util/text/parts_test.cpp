#include "util/text/parts.h"

#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST(Parts, BeforeASeparator) {
    const QString list = u"один И два и три"_s;
    CheckTexts({
        {"letter case ignored", GetTextBefore(list, u" и "), u"один"_s},
        {"letter case counts", GetTextBefore(list, u" и ", {.matchCase = true}), u"один И два"_s},
        {"from a position on", GetTextBefore(list, u" и ", {.start = 6}), u"один И два"_s},
        {"missing", GetTextBefore(list, u";"), u""_s},
        {"missing, whole", GetTextBefore(u" a\u00a0"_s, u";", {.whole = true, .trim = true}),
         u"a"_s},
        {"an empty one is missing", GetTextBefore(list, u""), u""_s},
        {"kept", GetTextBefore(u"a;b"_s, u";", {.keep = true}), u"a;"_s},
        {"a start behind the end", GetTextBefore(list, u" и ", {.start = 99}), u""_s},
        {"longer than the text", GetTextBefore(u"a"_s, u"aaa", {.whole = true}), u"a"_s},
        {"the last one", GetTextBeforeLast(list, u" и "), u"один И два"_s},
        {"the second one", GetTextBeforeNth(u"a;b;c"_s, u";", 2), u"a;b"_s},
        {"too few", GetTextBeforeNth(u"a;b;c"_s, u";", 3, {.whole = true}), u"a;b;c"_s},
        {"any, by the list", GetTextBeforeAny(u"a;b,c"_s, true, {u","_s, u";"_s}), u"a;b"_s},
        {"any, by the place", TrimAtAnyOf(u" a;b,c"_s, true, {u","_s, u";"_s}), u"a"_s},
        {"a pattern", GetTextBeforePattern(u"1,5. 2"_s, u"[.,] "), u"1,5"_s},
        {"the match, not its pattern", GetTextBeforePattern(u"1, 234"_s, u"[.,] ", {.keep = true}),
         u"1, "_s},
    });
}

TEST(Parts, AfterASeparator) {
    CheckTexts({
        {"the first one", GetTextAfter(u"a=b=c"_s, u"="), u"b=c"_s},
        {"kept", GetTextAfter(u"a=b=c"_s, u"=", {.start = 3, .keep = true}), u"=c"_s},
        {"missing", GetTextAfter(u"a"_s, u"=", {.whole = true}), u"a"_s},
        {"the last one", GetTextAfterLast(u"a=b=c"_s, u"="), u"c"_s},
        {"any, by the list", GetTextAfterAny(u"a;b,c"_s, {u"|"_s, u","_s, u";"_s}), u"c"_s},
        {"each in turn", GetTextAfterLastOfAny(u"a/b\\c:d"_s, true, {u"/"_s, u"|"_s, u"\\"_s}),
         u"c:d"_s},
        {"a pattern, with its match", GetTextAfterPattern(u"ab12"_s, u"##"), u"12"_s},
        {"an offset beyond the end", GetTextAfterPattern(u"ab12"_s, u"##", {}, 9), u""_s},
    });
}

TEST(Parts, BetweenMarkers) {
    const QString tag = u"A=1|B=|C=3"_s;
    CheckTexts({
        {"between", GetTextBetween(tag, u"A=", u"|"), u"1"_s},
        {"to the end", GetTextBetween(tag, u"C=", u"|"), u"3"_s},
        {"with both", GetTextBetween(tag, u"A=", u"|", {.keepStart = true, .keepEnd = true}),
         u"A=1|"_s},
        {"nothing there", GetTextBetween(tag, u"B=", u"|", {.whole = true, .fallback = u"0"_s}),
         u"0"_s},
        {"missing, whole", GetTextBetween(tag, u"D=", u"|", {.whole = true}), tag},
        {"quoted", GetQuotedPart(u"Файл \"a.ocx\" не найден"_s, u"'", u"\""), u"a.ocx"_s},
        {"one mark alone", GetQuotedPart(u"d'Or"_s, u"'", u"\""), u""_s},
    });
}

TEST(Parts, AreCountedAndFound) {
    EXPECT_EQ(CountParts(u"a,,,b", u",,"), 1) << "occurrences do not overlap";
    EXPECT_EQ(GetFirstFoundOfAny(u"a) + (b", {u"("_s, u")"_s}), u")"_s);
    EXPECT_EQ(FindClosingParenthesis(u"f(a(b)c)", 2), 8);
    EXPECT_EQ(FindClosingParenthesis(u"f(a(b)", 2), 0);
}
