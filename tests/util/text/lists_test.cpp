#include "util/text/lists.h"

#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST(Lists, SeparatorIsDetected) {
    CheckTexts({
        {"pairs before what they hold", DetectListSeparator(u"a\r\nb\r\nc\rd~e"_s), u"\r\n"_s},
        {"the most frequent", DetectListSeparator(u"a,b\r\nc~d~e"_s), u"~"_s},
        {"a comma inside items", DetectListSeparator(u"1,5; 2,5; 3"_s), u";"_s},
        {"commas with blanks", DetectListSeparator(u"a, b, c"_s), u", "_s},
        {"one comma without", DetectListSeparator(u"a, b,c"_s), u","_s},
        {"none", DetectListSeparator(u"a b"_s, u"~"_s), u"~"_s},
    });
}

TEST(Lists, JoinAndSearch) {
    const QString rows = u"A1|x\r\n A2|x \r\nB|x"_s;
    CheckTexts({
        {"first item", GetListPartLike(rows, u"A#|*", u"\r\n"_s), u"A1|x"_s},
        {"last item", GetListPartLike(rows, u"A#|*", u"\r\n"_s, true), u"A2|x"_s},
        {"non-empty", JoinNonEmpty({u"a"_s, u""_s, QString(), u"b"_s}, u", "_s), u"a, b"_s},
        {"all", AppendAllOrNothing(u"a"_s, {u"/"_s, u"b "_s}), u"a/b"_s},
        {"nothing", AppendAllOrNothing(u"a"_s, {u"/"_s, u""_s}), u""_s},
        {"an excluded item keeps its place", ExcludeArrayItems({u"a"_s, u"b"_s, u"c"_s}, {u"b"_s}),
         u"a  c"_s},
    });
}
