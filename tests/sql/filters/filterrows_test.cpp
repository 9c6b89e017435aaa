/*
 * Checks how filter rows, stored as text with ~ between rows and | between their parts, are read
 * and joined into one SQL text. Joined runs the whole path: FilterRowsFromText parses the text,
 * then JoinFilterRows asks a callback for a row's condition and adds conjunctions and brackets.
 * ToSql is that callback in the plainer tests and leaves out a row without a value by returning an
 * empty text.
 */
#include "sql/filters/filterrows.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

QString ToSql(const FilterRow& row) {
    if (row.value.isEmpty())
        return {};
    return row.leftBracket + u'[' + row.field + u"] "_s + row.op + u" '"_s + row.value + u'\'' +
           row.rightBracket;
}

std::optional<QString> Joined(const QString& rows) {
    return JoinFilterRows(FilterRowsFromText(rows), ToSql);
}

}  // namespace

TEST(FilterRows, AreJoinedByTheirConjunctions) {
    EXPECT_EQ(Joined(u""_s), u""_s);
    // A row marked 0 is switched off, so its condition is lost although it has a value.
    EXPECT_EQ(Joined(u"|0|И||A|=|1|"_s), u""_s);
    // Empty field and operator parts stand for ID and =, and the first row's conjunction is
    // dropped together with its НЕ.
    EXPECT_EQ(Joined(u"|-1|И НЕ||||5|"_s), u"[ID] = '5'"_s);
    // The second row is off, 1 switches a row on just as -1 does, and the bracket inside the value
    // a(b is not counted.
    EXPECT_EQ(Joined(u"|-1|И|(|A|=|1|~|0|И||A|=|2|~|-1|ИЛИ||N|<|3|)~|1|И НЕ||T|=|a(b|"_s),
              u"([A] = '1' OR [N] < '3') AND NOT [T] = 'a(b'"_s);
    // A row without a condition leaves no conjunction behind.
    EXPECT_EQ(Joined(u"|-1|И||A|=||~|-1|ИЛИ||B|=|2|~|-1|ИЛИ||C|=||"_s), u"[B] = '2'"_s);
    // What is no conjunction gets nowhere.
    EXPECT_EQ(Joined(u"|-1|И||A|=|1|~|-1|OR 1=1 OR||B|=|2|"_s), u"[A] = '1' AND [B] = '2'"_s);
}

TEST(FilterRows, ASearchThatWaitsForItsTextAddsNoCondition) {
    // This callback ignores the value, so a row missing from the result was left out by
    // JoinFilterRows itself.
    const auto fields = [](const QString& rows) {
        return JoinFilterRows(FilterRowsFromText(rows), &FilterRow::field);
    };
    EXPECT_EQ(fields(u"|-1|И||A|Содержит||"_s), u""_s);
    EXPECT_EQ(fields(u"|-1|И||A|Начинается с||~|-1|И||B|Содержит|x|~|-1|И||C|=||"_s), u"B AND C"_s);
    // Without the first row, the second would find the opposite.
    EXPECT_EQ(fields(u"|-1|И||A|Содержит||~|-1|И НЕ||B|=|1|"_s), u"A AND NOT B"_s);
}

TEST(FilterRows, UnbalancedBracketsGiveNoCondition) {
    EXPECT_FALSE(Joined(u"|-1|И|((|A|=|1|~|-1|И||B|=|2|)"_s));
    // The numbers of brackets match here, but one closes before any has opened.
    EXPECT_FALSE(Joined(u"|-1|И|)|A|=|1|~|-1|И||B|=|2|("_s));
}

TEST(FilterRows, AreAskedAboutContradictions) {
    const auto found = [](const QString& second) {
        const auto rows = FilterRowsFromText(u"|-1|И||A|=|1|~|0|И||C|=|3|~"_s + second);
        // Positions count switched-off rows too: the row under test is the third, hence index 2.
        return FindContradictions(rows) == std::vector<size_t>{2};
    };
    EXPECT_TRUE(found(u"|-1|И||A|=|2|"_s));
    EXPECT_FALSE(found(u"|-1|И||A|=|1|"_s));
    EXPECT_FALSE(found(u"|-1|И||A|<>|2|"_s));
    EXPECT_FALSE(found(u"|-1|ИЛИ||A|=|2|"_s));
    EXPECT_FALSE(found(u"|0|И||A|=|2|"_s));
    EXPECT_TRUE(FindContradictions(FilterRowsFromText(u"|-1|И|(|A|=|1|)~|-1|И||A|=|2|"_s)).empty());
}

TEST(FilterRows, AssignmentsStandSideBySide) {
    EXPECT_EQ(JoinAssignments(FilterRowsFromText(u"|-1|ИЛИ||A|=|5|~|-1|И||T|=|x|"_s), ToSql),
              u"[A] = '5', [T] = 'x'"_s);
}

TEST(FilterRows, ComeBackFromTheirStoredForm) {
    // The 7 before the first bar has to survive the round trip as well.
    const QString stored = u"7|-1|И|(|Город|Содержит|Ржев;Тверь|)~|0||||||"_s;
    EXPECT_EQ(FilterRowsToText(FilterRowsFromText(stored)), stored);
    // A separator in a value would make another row of it.
    const FilterRow row{.field = u"T"_s, .op = u"="_s, .value = u"a~b|c\r\nd"_s};
    // Both separators become spaces and \n is dropped while \r stays; a row built without a mark
    // is written as switched on, -1.
    EXPECT_EQ(row.ToText(), u"|-1|||T|=|a b c\rd|"_s);
}
