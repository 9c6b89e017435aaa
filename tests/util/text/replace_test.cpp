/*
 * Checks replacing, removing and keeping characters by the text that each call returns.
 */
#include "util/text/replace.h"

#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST(Replace, ChangesEveryOccurrence) {
    // In the row about blanks the break becomes a fourth blank, and a single pass over pairs
    // leaves two. The codes row moves characters down by 1: B to A, ; to :, ] to \.
    CheckTexts({
        {"an empty string is skipped", ReplaceAllOf(u"aXb"_s, false, u"-"_s, {u""_s, u"x"_s}),
         u"a-b"_s},
        {"the last two", RemoveLastOccurrences(u"a)b)c)"_s, u")", true, 2), u"a)bc"_s},
        {"until none is left", RemoveLastOccurrences(u"a)b)c)"_s, u")", true, -1), u"abc"_s},
        {"number characters", KeepNumberChars(u"c 05.03.2005 г."_s, u".:"), u"05.03.2005."_s},
        {"each break once", ReplaceLineBreaks(u"a\r\nb\rc\nd"_s, u"\r\n"_s), u"a\r\nb\r\nc\r\nd"_s},
        {"one pass over blanks", ReplaceLineBreaks(u"a\r\n   b"_s, u" "_s, true), u"a  b"_s},
        {"lone returns", ReplaceLoneCarriageReturns(u"\ra\r\nb\r\rc\r"_s, u"|"_s),
         u"|a\r\nb\r\rc|"_s},
        {"character codes", UnshiftCharCodes(u"B;]"_s, 1), u"A:\\"_s},
    });
}
