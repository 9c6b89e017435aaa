/*
 * Checks the jet_ functions that Database offers to SQL by calling them in SELECT statements and
 * comparing the results as text. Ask runs one statement and returns its first column. Check wraps
 * an expression in SQLite's quote(), so that type and value are compared together. Dates go
 * through jet_text instead, and expected errors are caught as DbError. All tests use an in-memory
 * database of their own, and only the aggregates need a table in it.
 */
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// The quotes and the decimal point matter: '2', 2 and 2.0 are a text, an integer and a real, and a
// function that returns the wrong one fails.
struct Case {
    const char* expression;
    const char* expected;  ///< as SQLite writes it: 'text', 2, 2.0, NULL
};

struct SqlFunctions : testing::Test {
    Database database{u":memory:"_s};

    // Reads the first row only. A statement without rows gives "no row", which differs from the
    // empty text that stands for a NULL outside quote().
    std::string Ask(const std::string& sql) {
        Statement statement(database, QByteArray::fromStdString(sql));
        const StatementReset reset(statement);
        return statement.Step() ? statement.Text(0).toStdString() : "no row";
    }

    // Uses EXPECT, so one wrong case does not hide those behind it, and the failing expression is
    // printed.
    void Check(std::initializer_list<Case> cases) {
        for (const Case& c : cases)
            EXPECT_EQ(Ask("SELECT quote(" + std::string(c.expression) + ")"), c.expected)
                << c.expression;
    }
};

}  // namespace

// Lengths and positions count UTF-16 units, so the emoji takes two and 'Да 😀' is 5 long. A cut
// through the pair never leaves half of it: jet_left drops the character, while jet_right and
// jet_mid take it whole.
TEST_F(SqlFunctions, CutTextsByAnyNumberAndNeverTearACharacter) {
    // Lengths below zero give an empty text, lengths beyond the end give what is there, and a
    // start of 0 counts as 1. The largest 64-bit numbers make sure that start plus length does not
    // overflow. jet_trim removes spaces only, so the tab stays.
    Check({
        {"jet_left('Иванов', 3)", "'Ива'"},
        {"jet_left('Иванов', -1)", "''"},
        {"jet_left('Иванов', 9223372036854775807)", "'Иванов'"},
        {"jet_left('Иванов', NULL)", "NULL"},
        {"jet_right('Иванов', 2)", "'ов'"},
        {"jet_right('Иванов', 0)", "''"},
        {"jet_right('Иванов', 99)", "'Иванов'"},
        {"jet_right('Иванов', -9223372036854775807)", "''"},
        {"jet_mid('Иванов', 2)", "'ванов'"},
        {"jet_mid('Иванов', 3, 2)", "'ан'"},
        {"jet_mid('Иванов', 0, 2)", "'Ив'"},
        {"jet_mid('Иванов', 7)", "''"},
        {"jet_mid('Иванов', 2, -5)", "''"},
        {"jet_mid('Иванов', 9223372036854775807, 9223372036854775807)", "''"},
        {"jet_len('Да 😀')", "5"},
        {"jet_left('😀!', 1)", "''"},
        {"jet_mid('😀!', 2)", "'😀!'"},
        {"jet_left('😀!', 2)", "'😀'"},
        {"jet_right('!😀', 1)", "'😀'"},
        {"jet_reverse('да😀')", "'😀ад'"},
        {"jet_trim('  ' || char(9) || 'а б ')", "'\tа б'"},
    });
}

// Searching ignores case but keeps Ё apart from Е. jet_replace respects case unless its last
// argument is 1, whereas jet_strcomp ignores it unless told 0.
TEST_F(SqlFunctions, SearchAndChangeTexts) {
    // 'Петер' starts at position 7, so a search from 8 finds nothing. An empty text is found at
    // the start position if that lies inside the searched text. jet_replace drops what stands
    // before its start: from 2, 'аааа' leaves three letters, two of them are doubled, and the
    // result has five. Code 192 is the Cyrillic А in both directions, while 1041 and 128512 are
    // taken as Unicode. jet_string repeats the first character of a text, or the character of a
    // numeric code.
    Check({
        {"jet_instr(1, 'Санкт-Петербург', 'петер')", "7"},
        {"jet_instr(8, 'Санкт-Петербург', 'петер')", "0"},
        {"jet_instr(-3, 'Ёлка', 'е')", "0"},
        {"jet_instr(3, 'Ёлка', '')", "3"},
        {"jet_instr(1, '', '')", "0"},
        {"jet_instr(9, 'Ёлка', '')", "0"},
        {"jet_like('%ван%', 'ИВАНОВ')", "1"},
        {"jet_like('%ван%', 'Петров')", "0"},
        {"jet_replace('а-б-В-б', 'Б', '+')", "'а-б-В-б'"},
        {"jet_replace('а-б-В-б', 'Б', '+', 1, -1, 1)", "'а-+-В-+'"},
        {"jet_replace('аааа', 'а', 'аа', 2, 2)", "'ааааа'"},
        {"jet_replace('аб', '', '+')", "'аб'"},
        {"jet_strcomp('ёж', 'ЕЖ')", "1"},
        {"jet_strcomp('ёж', 'ЁЖ')", "0"},
        {"jet_strcomp('ёж', 'ЁЖ', 0)", "1"},
        {"jet_lcase('ЁЖ Ab')", "'ёж ab'"},
        {"jet_ucase('ёж ab')", "'ЁЖ AB'"},
        {"jet_chr(192) || jet_chr(65) || jet_chr(1041) || jet_chr(128512)", "'АAБ😀'"},
        {"jet_chr(-1)", "NULL"},
        {"jet_asc('Ася')", "192"},
        {"jet_asc('😀')", "128512"},
        {"jet_asc('')", "NULL"},
        {"jet_string(3, '*-', 202)", "'***'"},
        {"jet_string(3, 42, 3)", "'***'"},
        {"jet_space(-1)", "''"},
    });
}

// Results that are no finite number, such as a root of -8 or 10 to the power of 999, become NULL,
// and so does a division by zero.
TEST_F(SqlFunctions, WorkOutNumbers) {
    // jet_int goes down and jet_fix towards zero, and an integer stays an integer. Halves go to
    // the even neighbour: 2.5 gives 2 and -3.5 gives -4. jet_divide_whole rounds its operands
    // first, so 19 by 6.7 is 19 by 7 and gives 2, and 0.5 becomes a zero divisor. The smallest
    // 64-bit integer divided by -1 has no positive counterpart and returns itself. The remainder
    // takes the sign of the dividend.
    Check({
        {"jet_int(-2.5)", "-3.0"},
        {"jet_fix(-2.5)", "-2.0"},
        {"jet_int(-3)", "-3"},
        {"jet_whole(2.5)", "2"},
        {"jet_whole(-3.5)", "-4"},
        {"jet_whole(1e300)", "1.0e+300"},
        {"jet_round(2.675, 2)", "2.68"},
        {"jet_round(0.5)", "0.0"},
        {"jet_round(7, 2)", "7"},
        {"jet_money(0.1 + 0.2)", "0.3"},
        {"jet_divide_whole(19, 6.7)", "2"},
        {"jet_divide_whole(1, 0.5)", "NULL"},
        {"jet_divide_whole(-9223372036854775807 - 1, -1)", "-9223372036854775808"},
        {"jet_mod(-7, 3)", "-1"},
        {"jet_mod(-9223372036854775807 - 1, -1)", "0"},
        {"jet_mod(1e300, 3)", "NULL"},
        {"jet_power(2, -1)", "0.5"},
        {"jet_power(-8, 0.5)", "NULL"},
        {"jet_power(10, 999)", "NULL"},
        {"jet_val('40abc')", "40.0"},
        {"jet_double(5)", "5.0"},
    });
}

// Covers dates before 1900 as well, where the day number is negative and the time of day must
// still run forward.
TEST_F(SqlFunctions, StepThroughTheCalendar) {
    const auto date = [](const std::string& text) { return "jet_date('" + text + "')"; };
    // A step by months or years stops at the end of a shorter month: 31.01.2024 plus one month is
    // 29.02.2024. jet_dateserial carries over instead: month 14 of 2024 is February 2025, and its
    // day 0 is 31.01.2025. Of the years with two digits, 24 means 2024 and 30 means 1930. An
    // interval of 'w' is a day and 'ww' a week.
    const struct {
        std::string expression;
        const char* expected;
    } dates[] = {
        {"jet_dateadd('m', 1, " + date("31.01.2024 10:15") + ")", "29.02.2024 10:15:00"},
        {"jet_dateadd('YYYY', -1, " + date("29.02.2024") + ")", "28.02.2023"},
        {"jet_dateadd('q', 1, " + date("30.11.2023") + ")", "29.02.2024"},
        {"jet_dateadd('ww', 1, " + date("31.12.2023") + ")", "07.01.2024"},
        {"jet_dateadd('w', 1, " + date("31.12.2023") + ")", "01.01.2024"},
        {"jet_dateadd('s', -1, " + date("01.03.1901") + ")", "28.02.1901 23:59:59"},
        {"jet_dateadd('n', 90, " + date("01.03.1850 23:00") + ")", "02.03.1850 00:30:00"},
        {"jet_dateadd('d', 9223372036854775807, 0)", ""},
        {"jet_dateadd('m', -9223372036854775807, 0)", ""},
        {"jet_dateserial(2024, 14, 0)", "31.01.2025"},
        {"jet_dateserial(24, 2, 30)", "01.03.2024"},
        {"jet_dateserial(30, 1, -1)", "30.12.1929"},
        {"jet_dateserial(20000, 1, 1)", ""},
        {"jet_datevalue(" + date("29.02.1992 23:59:59") + ")", "29.02.1992"},
        {"jet_date('29.02.1992') + jet_timeserial(1, 90, 0)", "29.02.1992 02:30:00"},
        {"jet_date('29.02.1992') + jet_timevalue(" + date("01.01.1850 18:00") + ")",
         "29.02.1992 18:00:00"},
    };
    // The time is written only when it isn't midnight. A date out of range is NULL and therefore
    // reads as an empty text.
    for (const auto& c : dates)
        EXPECT_EQ(Ask("SELECT jet_text(" + c.expression + ", 7)"), c.expected) << c.expression;

    // jet_datediff counts the borders crossed, not the time passed: 09:59 to 10:01 is one hour.
    // 'ww' counts the starts of weeks and 'w' whole weeks, so 13 days give 1. The argument 2 makes
    // Monday the first day. In jet_datepart the next one chooses the first week: with 2 it needs
    // four days in the year, so Sunday 01.01.2023 still falls in week 52. With 3 it must be full,
    // so 05.01.2025 belongs to week 53 of the year before.
    Check({
        {"jet_datediff('yyyy', jet_date('31.12.2023'), jet_date('01.01.2024'))", "1"},
        {"jet_datediff('q', jet_date('01.04.2024'), jet_date('31.03.2024'))", "-1"},
        {"jet_datediff('m', jet_date('31.12.2023'), jet_date('01.02.2024'))", "2"},
        {"jet_datediff('d', jet_date('01.01.1899 23:59'), jet_date('02.01.1899'))", "1"},
        {"jet_datediff('h', jet_date('01.01.2024 09:59'), jet_date('01.01.2024 10:01'))", "1"},
        {"jet_datediff('s', jet_date('01.01.1960'), jet_date('02.01.1960'))", "86400"},
        // A Saturday and the Sunday and Monday behind it.
        {"jet_datediff('ww', jet_date('06.01.2024'), jet_date('07.01.2024'))", "1"},
        {"jet_datediff('ww', jet_date('06.01.2024'), jet_date('07.01.2024'), 2)", "0"},
        {"jet_datediff('ww', jet_date('08.01.2024'), jet_date('06.01.2024'), 2)", "-1"},
        {"jet_datediff('w', jet_date('01.01.2024'), jet_date('14.01.2024'))", "1"},
        {"jet_weekday(jet_date('07.01.2024'))", "1"},
        {"jet_weekday(jet_date('07.01.2024'), 2)", "7"},
        {"jet_weekday(jet_date('07.01.2024'), 0)", "7"},
        {"jet_datepart('ww', jet_date('01.01.2023'))", "1"},
        {"jet_datepart('ww', jet_date('08.01.2023'))", "2"},
        {"jet_datepart('ww', jet_date('31.12.2023'))", "53"},
        {"jet_datepart('ww', jet_date('01.01.2023'), 2, 2)", "52"},
        {"jet_datepart('ww', jet_date('30.12.2024'), 2, 2)", "1"},
        {"jet_datepart('ww', jet_date('05.01.2025'), 2, 3)", "53"},
        {"jet_datepart('y', jet_date('31.12.2024'))", "366"},
        {"jet_datepart('q', jet_date('30.09.2024'))", "3"},
        {"jet_datepart('n', jet_date('30.09.2024 10:15'))", "15"},
        {"jet_year(jet_date('29.02.1992'))", "1992"},
        {"jet_hour(jet_date('01.01.1850 18:00'))", "18"},
        {"jet_year(1e300)", "NULL"},
        {"jet_monthname(3)", "'Март'"},
        {"jet_monthname(13)", "NULL"},
        {"jet_weekdayname(1, -1)", "'Вс'"},
        {"jet_weekdayname(1, -1, 2)", "'Пн'"},
        {"jet_format(jet_date('07.01.2024'), 7, 'yyyy-mm-dd')", "'2024-01-07'"},
        {"jet_format(jet_date('07.01.2024'), 7, 'ww')", "'2'"},
        {"jet_format(jet_date('07.01.2024'), 7, 'ww', 2)", "'1'"},
        {"jet_format(1234.5, 5, '0.00')", "'1234,50'"},
        {"jet_format(1.5, 5)", "'1,5'"},
    });
}

// SQLite has no types of its own for dates and booleans, so the type travels as a number beside
// the value.
TEST_F(SqlFunctions, ConvertByTheType) {
    // The same -1 is 'True' with type 11 and '-1' with type 3. Numbers are read and written with a
    // decimal comma, and spaces between the thousands are accepted. The two tests answer -1 or 0
    // and never NULL, even for NULL. 45000 could be the number of a day, but as type 3 it is no
    // date.
    Check({
        {"jet_text(61.5, 5)", "'61,5'"},
        {"jet_text(-1, 11)", "'True'"},
        {"jet_text(-1, 3)", "'-1'"},
        {"jet_text('как есть', 202)", "'как есть'"},
        {"jet_text(NULL, 202)", "NULL"},
        {"jet_number('1 234,5')", "1234.5"},
        {"jet_number('')", "NULL"},
        {"jet_date('слово')", "NULL"},
        {"jet_boolean('True')", "-1"},
        {"jet_boolean('слово')", "NULL"},
        {"jet_isnumeric('1,5', 202)", "-1"},
        {"jet_isnumeric(jet_date('01.01.2024'), 7)", "0"},
        {"jet_isnumeric(NULL, 202)", "0"},
        {"jet_isdate('29.02.2023', 202)", "0"},
        {"jet_isdate(45000, 3)", "0"},
        {"jet_isdate(NULL, 7)", "0"},
    });
}

TEST_F(SqlFunctions, StoreWhatTheFieldKeepsOrRefuse) {
    // The arguments are the value, its type, the type and size of the field, whether it may hold
    // NULL, and its name for errors. A yes/no field stores any nonzero value as -1, and NULL as 0
    // even where NULL is not allowed. 2.5 becomes 2 in an integer field. A third of a day is
    // rounded to exactly 08:00, so the comparison with = holds.
    Check({
        {"jet_store('Ржев', 202, 202, 4, 0, 'City')", "'Ржев'"},
        {"jet_store(61.5, 5, 202, 50, 0, 'City')", "'61,5'"},
        {"jet_store('1 234,5', 202, 5, 8, 1, 'Price')", "1234.5"},
        {"jet_store(2.5, 5, 3, 4, 1, 'Number')", "2"},
        {"jet_store(-1, 11, 3, 4, 1, 'Number')", "-1"},
        {"jet_store(0.1 + 0.2, 5, 6, 8, 1, 'Price')", "0.3"},
        {"jet_store(1, 3, 11, 2, 0, 'Paid')", "-1"},
        {"jet_store(1, 11, 11, 2, 0, 'Paid')", "-1"},
        {"jet_store(NULL, 3, 11, 2, 0, 'Paid')", "0"},
        {"jet_store(NULL, 3, 3, 4, 1, 'Number')", "NULL"},
        {"jet_store(jet_date('01.01.2024') + 1.0 / 3, 7, 7, 8, 1, 'Seen') = "
         "jet_date('01.01.2024 08:00')",
         "1"},
    });

    // 'Ржев' fills the size of 4 and 'Ржев!' exceeds it: a text that is too long is refused and
    // not cut. 3000000000 is beyond a 32-bit integer, and an empty text is no number.
    const struct {
        const char* expression;
        DbError expected;
    } refused[] = {
        {"jet_store('', 202, 3, 4, 1, 'Number')", DbError::Mismatch(u"Number"_s, {})},
        {"jet_store(3000000000, 5, 3, 4, 1, 'Number')",
         DbError::Mismatch(u"Number"_s, u"3000000000"_s)},
        {"jet_store('Ржев!', 202, 202, 4, 0, 'City')", DbError::TooLong(u"City"_s, u"Ржев!"_s, 4)},
        {"jet_store(NULL, 202, 202, 4, 0, 'City')", DbError::Required(u"City"_s)},
        {"jet_dateadd('mm', 1, 0)", DbError::Syntax(u"неизвестный промежуток времени 'mm'"_s)},
        // The failures before are not told again.
        {"missing", DbError::NoField(u"missing"_s)},
    };
    for (const auto& c : refused) {
        try {
            // Ask should throw while the message is still being put together, and then no failure
            // is recorded. Only if it returns does the failure appear, with the unexpected result
            // in it.
            ADD_FAILURE() << c.expression << " gives "
                          << Ask("SELECT " + std::string(c.expression));
        } catch (const DbError& error) {
            EXPECT_EQ(error.kind(), c.expected.kind()) << c.expression;
            EXPECT_EQ(error.Text(), c.expected.Text()) << error.what();
        }
    }
}

TEST_F(SqlFunctions, AddUpWithoutDrift) {
    // Fills groups 0 and 1 with 5000 rows each, even i in group 0 and odd i in group 1. Group 2
    // has two rows without a number, the first without a text as well. Group 3 is left empty.
    database.Run(
        "CREATE TABLE t (g INTEGER, n REAL, x TEXT);"
        "WITH r(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM r WHERE i < 10000)"
        "INSERT INTO t SELECT i % 2, 0.1, 'x' || i FROM r;"
        "INSERT INTO t VALUES (2, NULL, NULL), (2, NULL, 'last')");
    // Added plainly, ten thousand times 0.1 strays from 1000. Sums are real even for integers, and
    // with no number to add they are NULL. jet_first and jet_last take the row as it comes: the
    // first x of group 2 is NULL, although the row behind it has a text.
    const Case cases[] = {
        {"jet_sum(n) FROM t", "1000.0"},
        {"jet_sum_money(n) FROM t", "1000.0"},
        {"jet_avg(n) FROM t", "0.1"},
        {"jet_avg_money(n) FROM t WHERE g = 1", "0.1"},
        {"jet_sum(-1) FROM t WHERE g = 2", "-2.0"},
        {"jet_sum(n) FROM t WHERE g = 2", "NULL"},
        {"jet_avg(n) FROM t WHERE g = 3", "NULL"},
        {"jet_first(x) FROM t GROUP BY g HAVING g = 0", "'x2'"},
        {"jet_last(x) FROM t GROUP BY g HAVING g = 0", "'x10000'"},
        {"jet_first(x) FROM t WHERE g = 2", "NULL"},
        {"jet_last(x) FROM t WHERE g = 2", "'last'"},
        {"jet_first(x) FROM t WHERE g = 3", "NULL"},
    };
    for (const Case& c : cases) {
        const std::string call(c.expression);
        // Cuts behind the first closing bracket, so that quote() encloses the call alone:
        // "jet_sum(n) FROM t" becomes "SELECT quote(jet_sum(n)) FROM t". A case with brackets
        // inside the call would be cut too early.
        const size_t end = call.find(')') + 1;
        EXPECT_EQ(Ask("SELECT quote(" + call.substr(0, end) + ")" + call.substr(end)), c.expected)
            << c.expression;
    }
}
