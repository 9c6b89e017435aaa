/*
 * Sends stored table text through reading and writing and compares what comes out.
 */
#include "util/text/textrows.h"

#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(TextRows, LoseNothingBetweenReadingAndWriting) {
    // A shape of {3} fills A up to A|| and cuts the 4 off B; with true added, A|1|2 keeps its
    // third part.
    const struct {
        QString stored;
        RowShape shape;
        QString written;
    } cases[] = {
        {u"A|1\r\nB|2\r\n"_s, {2}, u"A|1~B|2"_s},
        {u"A~B|2|3|4"_s, {3}, u"A||~B|2|3"_s},
        {u"A|1|2~B|x\r\ny"_s, {2, true}, u"A|1|2~B|x\ry"_s},
        {u"A|x\ry~"_s, {2, true}, u"A|x\ry~"_s},
        {u"A|1, 2; 3"_s, {2}, u"A|1, 2; 3"_s},
        {{}, {2}, {}},
    };
    for (const auto& each : cases)
        EXPECT_EQ(TextRowsToText(TextRowsFromText(each.stored, each.shape)), each.written);
}
