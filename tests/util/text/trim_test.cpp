/*
 * Checks cutting, stripping, replacing and adding at the ends of texts. The Cut functions take at
 * most one mark from a side, while the Strip functions go on until none fits.
 */
#include "util/text/trim.h"

#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST(Trim, TakesWhatStandsAtTheEnds) {
    // The empty mark fits any text without shortening it; a loop that kept cutting it would never
    // end, so it has to be passed over.
    const QStringList marks = {u""_s, u"and"_s, u","_s};
    // In qdftblA the text decides, not the list: tbl is listed first, but qdf is cut, and tbl then
    // stays.
    CheckTexts({
        {"white space and more", TrimAll(u"\r\n|\u00a0a b|\t"_s, u"|"), u"a b"_s},
        {"nothing remains", TrimAll(u" | "_s, u"|"), u""_s},
        {"one prefix only", CutAnyPrefix(u"qdftblA"_s, true, {u"tbl"_s, u"qdf"_s}), u"tblA"_s},
        {"one suffix only", CutAnySuffix(u"a|ok|OK"_s, false, {u"|ok"_s}), u"a|ok"_s},
        {"trimmed after the cut", CutSuffix(u"a ;"_s, u";", true, true), u"a"_s},
        {"prefix and suffix", CutPrefixAndSuffix(u"< a >"_s, u"<", u">"), u"a"_s},
        {"every prefix", StripPrefixes(u" , AND, a,"_s, false, marks), u"a,"_s},
        {"every suffix", StripSuffixes(u" a, and ,"_s, false, marks), u"a"_s},
        {"no suffix", StripSuffixes(u" a "_s, false, marks), u" a "_s},
        {"both ends", StripPrefixesAndSuffixes(u", , a, b, "_s, false, {u","_s}), u"a, b"_s},
        {"prefix replaced", ReplacePrefix(u"TBLa"_s, u"tbl", u"qdf"), u"qdfa"_s},
        {"suffix replaced", ReplaceSuffix(u"a.MDB"_s, false, u".mdb", u".bak"), u"a.bak"_s},
        {"suffix added once", AddSuffixIfMissing(AddSuffixIfMissing(u"a"_s, u"/"), u"/"), u"a/"_s},
        {"digits", TrimTrailingDigits(u"Sum2Calc10"_s), u"Sum2Calc"_s},
    });
}
