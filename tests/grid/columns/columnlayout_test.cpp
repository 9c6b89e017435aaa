/*
 * Checks how stored layout texts are read into numbers or an order per column and written back in
 * the named form. Both tests pass each text through FromText and ToText with the same four
 * columns, two of whose names overlap.
 */
#include "grid/columns/columnlayout.h"

#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

const QStringList columns = {u"ID"_s, u"Full name"_s, u"Name"_s, u"City"_s};

}  // namespace

TEST(ColumnNumbers, ReadEveryStoredForm) {
    struct Case {
        QString text;
        QString read;
    };
    // Bare numbers go to the columns in turn and a fifth is dropped. Fractions are cut at comma or
    // point, a name without a number is left out, and a 0 stays. Unknown names are kept, even with
    // digits and spaces.
    for (const Case& each : std::vector<Case>{
             {u"ID=430 Full name=2080 Name=5"_s, u"ID=430 Full name=2080 Name=5"_s},
             {u"430 2080"_s, u"ID=430 Full name=2080"_s},
             {u"1 2 3 4 5"_s, u"ID=1 Full name=2 Name=3 City=4"_s},
             {u"ID=430,07  City=870.5 "_s, u"ID=430 City=870"_s},
             {u"Name= City=0"_s, u"City=0"_s},
             {u"F1 2=3 4 F=5"_s, u"F1 2=3 4 F=5"_s},
             {u"ID City"_s, {}},
             {{}, {}},
         })
        EXPECT_EQ(ColumnNumbers::FromText(each.text, columns).ToText(), each.read)
            << each.text.toStdString();
    EXPECT_EQ(ColumnNumbers::FromText(u"Full name=7"_s).Of(u"name"_s), std::nullopt);
}

TEST(ColumnOrder, ReadsEveryStoredForm) {
    struct Case {
        QString text;
        QString read;
    };
    // Pairs are sorted by number. Bare numbers count from 0, the written text from 1 without gaps.
    // Names alone rank as they stand.
    for (const Case& each : std::vector<Case>{
             {u"City=1 Full name=2 ID=3"_s, u"City=1 Full name=2 ID=3"_s},
             {u"ID=3 City=1 Full name=2"_s, u"City=1 Full name=2 ID=3"_s},
             {u"2 0 1 3"_s, u"Full name=1 Name=2 ID=3 City=4"_s},
             {u"3"_s, u"City=1"_s},
             {u"City ID"_s, u"City=1 ID=2"_s},
             {{}, {}},
         })
        EXPECT_EQ(ColumnOrder::FromText(each.text, columns).ToText(), each.read)
            << each.text.toStdString();
}
