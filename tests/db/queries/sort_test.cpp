/*
 * Replays clicks on column headings, plain or with Shift, and compares the resulting sort as text.
 */
#include "db/queries/sort.h"

#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Sort, FollowsClicksOnHeadings) {
    // With "+", Shift is held.
    const struct {
        QString clicks;
        QString sort;
    } cases[] = {
        {u"A"_s, u"A"_s},
        {u"A A"_s, u"A DESC"_s},
        {u"A A A"_s, u"A"_s},
        {u"A A B"_s, u"B"_s},
        {u"+A +B +C"_s, u"A, B, C"_s},
        {u"+A +B +C +B"_s, u"A, B DESC, C"_s},
        {u"+A +B +C +D"_s, u"D"_s},
        {u"A +A +B"_s, u"A, B"_s},
        {u"A +B"_s, u"B"_s},
        {u"+A +B C"_s, u"C"_s},
    };
    for (const auto& each : cases) {
        Sort sort;
        bool isAdding = false;
        for (const QString& click : each.clicks.split(u' ')) {
            // The previous state tells whether this click opens a run of Shift clicks. In "A +A
            // +B" the first Shift click starts anew, so A stays ascending, and B then joins it.
            const bool wasAdding = std::exchange(isAdding, click.startsWith(u'+'));
            sort =
                isAdding ? AddSortLevel(sort, click.last(1), !wasAdding) : SortByField(sort, click);
        }
        EXPECT_EQ(SortToText(sort), each.sort) << each.clicks.toStdString();
    }
}
