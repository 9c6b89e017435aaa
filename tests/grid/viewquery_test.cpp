/*
 * Checks the SQL that a ViewQuery builds from its table, sort, key and record rules, comparing the
 * whole text and running nothing.
 */
#include "grid/viewquery.h"

#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(ViewQuery, SortsByTheUsersSortAndThenByTheKey) {
    // The key ends the sort to settle ties, unless the user sorts by it already; ASC and a
    // trailing comma drop out.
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
        const ViewQuery query{.table = u"T"_s, .sort = SortFromText(each.sort), .key = u"ID"_s};
        EXPECT_EQ(query.Sql(), u"SELECT * FROM [T] ORDER BY "_s + each.order) << each.what;
    }
}

TEST(ViewQuery, KeepsTheRecordRulesWithoutKeyAndSort) {
    const ViewQuery query{.table = u"T"_s, .recordRules = u"NOT ([Secret] = 1)"_s};
    EXPECT_EQ(query.Sql(), u"SELECT * FROM [T] WHERE NOT ([Secret] = 1)");
}
