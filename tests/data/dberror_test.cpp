/*
 * Pins the error numbers, and one kind name, by which callers tell one DbError from another.
 */
#include "data/dberror.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(DbError, CarriesTheNumberThatCallersTest) {
    EXPECT_EQ(DbError::Locked(u"tblMain"_s).Number(), -2147467259);
    EXPECT_EQ(DbError::NoField(u"City"_s).Number(), int(0x80040E10));
    EXPECT_EQ(DbError::FileInUse(u"a.mdb"_s).Number(), 70);
    EXPECT_EQ(DbError::RowGone().KindName(), u"rowGone"_s);
}
