#include "sql/fieldtypes.h"

#include "util/values/value.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(FieldTypes, TellWhatTheNameSays) {
    EXPECT_TRUE(IsCalcField(u"SumCalc12"_s));
    EXPECT_FALSE(IsCalcField(u"CalcSum"_s));
    EXPECT_FALSE(IsCalcField(u"Sumcalc"_s));
    EXPECT_TRUE(IsPictureField(u"FacePic2"_s));
    EXPECT_TRUE(IsReplicationField(u"s_GUID"_s));
    EXPECT_FALSE(IsReplicationField(u"S_GUID"_s));
}

TEST(FieldTypes, GiveAFormat) {
    EXPECT_EQ(GetFieldFormatByType(Ado::TimeStamp, u"StartTime"_s), u"dd.MM.yyyy HH:mm"_s);
    EXPECT_EQ(GetFieldFormatByType(Ado::Date, u"Born"_s), u"dd.MM.yyyy"_s);
    EXPECT_EQ(GetFieldFormatByType(Ado::Decimal, u"Time"_s), u"Standard"_s);
    EXPECT_EQ(GetFieldFormatByType(Ado::Boolean, u"Paid"_s), u"Да/Нет"_s);
    EXPECT_EQ(GetFieldFormatByType(Ado::Integer, u"ID"_s), u""_s);
}

TEST(FieldTypes, GiveValuesAsText) {
    EXPECT_EQ(VarToText(Values::Null(), u"0"_s), u"0"_s);
    EXPECT_EQ(VarToText(u""_s, u"0"_s), u""_s);
    EXPECT_EQ(VarToText(true), u"True"_s);
    EXPECT_EQ(VarToText(true, {}, true), u"1"_s);
    EXPECT_EQ(VarToText(u"False"_s, {}, true), u""_s);
}
