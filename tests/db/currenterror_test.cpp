/*
 * Checks that a failure caught by Step inside Guarded stays in CurrentError although the outer
 * call succeeds with 5, and that the next Guarded call without a failure clears it.
 */
#include "db/currenterror.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(CurrentError, KeepsTheLastFailureUntilTheNextOperationStarts) {
    const int answer = Guarded(-1, []() -> int {
        EXPECT_FALSE(Step([] { throw DbError::NoField(u"City"_s); }));
        return 5;
    });
    EXPECT_EQ(answer, 5);
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::NoField);
    EXPECT_EQ(Guarded(-1, []() -> int { throw DbError::RowGone(); }), -1);
    EXPECT_EQ(CurrentError::Last().number, int(0x80040E23));
    Guarded(0, [] { return 0; });
    EXPECT_FALSE(CurrentError::Last());
}
