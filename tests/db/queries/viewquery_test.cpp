/*
 * Checks the SQL text made for a view: the order of its rows and the joining of its conditions. No
 * database is opened; the results are compared as strings.
 */
#include "db/queries/viewquery.h"

#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(ViewQuery, SortsByTheUsersSortAndThenByTheKey) {
    const struct {
        const char* what;
        QString sort;
        QString order;
    } cases[] = {
        {"no sort", u""_s, u"[ID]"_s},
        {"several fields", u"City, ExamDate DESC"_s, u"[City], [ExamDate] DESC, [ID]"_s},
        {"typed by hand", u" [Order No] desc,[City] ASC ,"_s, u"[Order No] DESC, [City], [ID]"_s},
        {"the key itself", u"ID DESC"_s, u"[ID] DESC"_s},
    };
    for (const auto& each : cases) {
        // The key comes last so that rows with equal sort values keep a fixed order, and it isn't
        // added again when the user already sorts by it. Typed text is tidied: ASC and the
        // trailing comma go, and names get brackets.
        const ViewQuery query{.table = u"T"_s, .sort = SortFromText(each.sort), .key = u"ID"_s};
        EXPECT_EQ(query.Sql(), u"SELECT * FROM [T] ORDER BY "_s + each.order) << each.what;
    }
}

TEST(ViewQuery, NoPartLoosensAnother) {
    // AND binds tighter than OR, so without brackets "a OR b AND NOT c" would let through rows
    // that meet a, even the secret ones.
    const struct {
        const char* what;
        QString filters;
        QString where;
    } cases[] = {
        {"plain", u"[City] = 'Ржев'"_s, u"[City] = 'Ржев' AND NOT ([Secret] = 1)"_s},
        {"a choice", u"[City] = 'Ржев' OR 1 = 1"_s,
         u"([City] = 'Ржев' OR 1 = 1) AND NOT ([Secret] = 1)"_s},
        {"a choice over tabs and lines", u"[Born] > #2001-01-01#\tor\r\n1 = 1"_s,
         u"([Born] > #2001-01-01#\tor\r\n1 = 1) AND NOT ([Secret] = 1)"_s},
        {"binds looser than AND", u"a = 1 IMP b = 2"_s,
         u"(a = 1 IMP b = 2) AND NOT ([Secret] = 1)"_s},
        {"the word in a value", u"[City] = 'Ржев or Тверь'"_s,
         u"[City] = 'Ржев or Тверь' AND NOT ([Secret] = 1)"_s},
        {"none", {}, u"NOT ([Secret] = 1)"_s},
    };
    for (const auto& each : cases) {
        // Brackets appear where the filter has a looser operator, in any case and between any
        // blanks, but not for an "or" inside quotes. An empty filter leaves the other condition
        // alone, with no AND.
        EXPECT_EQ(JoinConditions(each.filters, u"NOT ([Secret] = 1)"_s), each.where) << each.what;
    }
}
