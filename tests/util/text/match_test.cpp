#include "util/text/match.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Match, AnswersForEmptyTextsToo) {
    EXPECT_TRUE(StartsWith({}, u"")) << "an empty prefix";
    EXPECT_FALSE(StartsWithAny({}, {u""_s})) << "an empty text";
    EXPECT_FALSE(ContainsAny(u"a", true, {}));
}

TEST(Match, IgnoresLetterCaseUnlessAsked) {
    EXPECT_TRUE(StartsWithAny(u"Ёлка", {u"дуб"_s, u"ЁЛ"_s}));
    EXPECT_FALSE(StartsWith(u"Ёлка", u"ЁЛ", true));
    EXPECT_TRUE(EndsWithAny(u"a.MDB", {u".mdb"_s}));
    EXPECT_TRUE(StartsAndEndsWith(u"<A>", u"<", u">"));
    EXPECT_FALSE(ContainsAny(u"Ржев", true, {u"рж"_s}));
    EXPECT_TRUE(ContainsAll(u"Ржев", {u"РЖ"_s, u"ев"_s}));
}
