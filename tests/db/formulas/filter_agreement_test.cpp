/*
 * Checks that two readings of the same filter agree: the SQL condition from FilterCondition, run
 * by the database, and MatchesFilter, run on values in memory. Fill creates a table and remembers
 * its values in row order, then ExpectSameRows tries every operator with every sought value and
 * compares the two results row by row. Most cases have no expected rows written down, so they show
 * agreement and not that a result is the desired one. The last two tests check the condition
 * alone, with unusual field names and with SQL inside a typed date.
 */
#include "data/connection.h"
#include "data/dbfile.h"
#include "sql/filters/filteroperator.h"
#include "sql/filters/matchesfilter.h"
#include "util/text/dates.h"
#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values/value.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// The words offered for text are tried on every field type, including combinations that make
// little sense, because both readings must agree there too.
const QStringList operators =
    FilterOperator::WordsFor(Ado::VarWChar) + QStringList{u">="_s, u"<="_s};

/// A table with one field of a type, and rows with whatever it may hold. Each row is a bit, so that
/// one query tells which rows a condition finds.
struct FilterAgreement : testing::Test {
    FilterAgreement() {
        const QString path = folder.filePath(u"База.mdb"_s);
        DbFile::Create(path);
        connection.Open(path);
        connection.Begin();  // nothing needs to reach the disk
    }

    // Expects that no table t exists and that values is empty, since the number of values so far
    // picks the bit of the next row: the first row gets 1, the second 2 and the third 4. An int
    // has room for 31 such rows, and the longest list here has 23.
    void Fill(const QString& type, const QStringList& literals) {
        connection.Execute(u"CREATE TABLE t (Bit INTEGER, F %1)"_s.arg(type));
        // The type is what the database reports for the column, not the word used to create it.
        field = {.name = u"F"_s,
                 .type = connection.Describe(u"SELECT F FROM t"_s).columns[0].type,
                 .columns = {u"F"_s, u"Bit"_s}};
        for (const QString& literal : literals) {
            const int bit = 1 << values.size();
            connection.Execute(u"INSERT INTO t (Bit, F) VALUES (%1, %2)"_s.arg(bit).arg(literal));
            // The value is read back so that MatchesFilter gets what the column really holds,
            // which need not equal the literal after conversion to the column's type.
            values += connection.QueryValue(u"SELECT F FROM t WHERE Bit = %1"_s.arg(bit));
        }
    }

    void ExpectSameRows(const QStringList& filterValues) {
        for (const QString& op : operators) {
            for (const QString& value : filterValues)
                ExpectSameRows(op, value);
        }
    }

    void ExpectSameRows(const QString& op, const QString& value) {
        const FilterOptions options{.splitAlternatives = true};
        const QString condition = FilterCondition(field, op, value, options);
        // An empty condition means no filter: the query then finds all rows, and MatchesFilter
        // must accept all of them as well.
        const QString where = condition.isEmpty() ? QString() : u" WHERE "_s + condition;
        int found = 0;
        // A sum of 5 means that the first and third rows were found. When no row matches, SUM
        // gives NULL, which toInt turns into 0, so no bit is set.
        ASSERT_NO_THROW(found = connection.QueryValue(u"SELECT SUM(Bit) FROM t"_s + where).toInt())
            << condition.toStdString();
        for (qsizetype i = 0; i < values.size(); ++i)
            EXPECT_EQ(MatchesFilter(values[i], op, value, field, options), (found >> i & 1) != 0)
                << condition.toStdString() << " for " << Values::ToText(values[i]).toStdString();
    }

    QTemporaryDir folder;
    Connection connection;
    FilterField field;
    QVariantList values;
};

}  // namespace

TEST_F(FilterAgreement, Texts) {
    // The rows come in near pairs, such as two spellings in different case, 5 and 05, or a name
    // with and without spaces around it, to reveal differences in comparing. Others contain
    // characters that have a meaning in patterns.
    Fill(u"TEXT(50)"_s, {u"NULL"_s, u"''"_s, u"'Ржев'"_s, u"'РЖЕВ'"_s, u"'Ёлка'"_s, u"'елка'"_s,
                         u"'Жук'"_s, u"'O''Neil'"_s, u"'50%'"_s, u"'a_c'"_s, u"'[x]'"_s, u"'5'"_s,
                         u"'05'"_s, u"'1,5'"_s, u"'a;b'"_s, u"'05.03.2024'"_s, u"' Ржев '"_s});
    ExpectSameRows({u""_s,       u"ржев"_s,   u"Р"_s,    u"ев"_s,      u"ё"_s,   u"Ель"_s,
                    u"O'Neil"_s, u"%"_s,      u"_"_s,    u"["_s,       u"[x]"_s, u"*е?"_s,
                    u"#"_s,      u"[А-Я]*"_s, u"5"_s,    u"1.5"_s,     u"a;b"_s, u"Ржев;"_s,
                    u";"_s,      u"Да"_s,     u"NULL"_s, u"Сегодня"_s, u" "_s});
}

TEST_F(FilterAgreement, Numbers) {
    const QStringList sought = {u""_s,    u"0"_s,    u"5"_s,        u"-5"_s,  u"1,5"_s,
                                u"1.5"_s, u"5*"_s,   u"1 000"_s,    u"abc"_s, u"Да"_s,
                                u"Нет"_s, u"5;10"_s, u"5;"_s,       u"0,1"_s, u"1?"_s,
                                u"1E3"_s, u"True"_s, u"5 OR 1=1"_s, u"1,5*"_s};
    for (const QString& type : {u"INTEGER"_s, u"DOUBLE"_s, u"CURRENCY"_s, u"DECIMAL"_s}) {
        SCOPED_TRACE(type.toStdString());
        Fill(type, {u"NULL"_s, u"0"_s, u"1"_s, u"-1"_s, u"5"_s, u"-5"_s, u"10"_s, u"55"_s,
                    u"1000"_s, u"1.5"_s, u"0.1"_s, u"1234567"_s});
        ExpectSameRows(sought);
        // The table and the remembered values must go together: values left over would shift the
        // bits of the next type and be compared with rows that are gone.
        connection.Execute(u"DROP TABLE t"_s);
        values.clear();
    }
}

TEST_F(FilterAgreement, YesAndNo) {
    Fill(u"YESNO"_s, {u"True"_s, u"False"_s});
    ExpectSameRows({u""_s, u"Да"_s, u"Нет"_s, u"да"_s, u"1"_s, u"0"_s, u"-1"_s, u"5"_s, u"T*"_s,
                    u"Да;Нет"_s, u"True"_s});
}

TEST_F(FilterAgreement, Dates) {
    Fill(u"DATETIME"_s, {u"NULL"_s,
                         u"#2024-03-06#"_s,
                         u"#2024-03-06 14:07#"_s,
                         u"#2024-03-06 14:07:30#"_s,
                         u"#2024-03-05 23:59:59#"_s,
                         u"#2024-03-04#"_s,
                         u"#2024-03-03 10:00#"_s,
                         u"#2024-03-03#"_s,
                         u"#2024-03-10 10:00#"_s,
                         u"#2024-03-11#"_s,
                         u"#2024-02-29#"_s,
                         u"#2024-02-01#"_s,
                         u"#2024-04-30#"_s,
                         u"#2023-03-06#"_s,
                         u"#2023-12-31 23:00#"_s,
                         u"#2025-01-01#"_s,
                         u"#2024-12-31#"_s,
                         u"#2026-02-28#"_s,
                         u"#1899-12-30 10:30#"_s,
                         u"#1890-05-01#"_s,
                         u"#2024-05-06#"_s,
                         u"#2024-01-06#"_s,
                         u"#2022-07-07#"_s});
    // Takes the phrases from the program's own list, so a phrase added there is tested here as
    // well.
    QStringList sought = DatePhraseTexts();
    sought += {u""_s,
               u"now()"_s,
               u"06.03.2024"_s,
               u"06.03.24"_s,
               u"6.3.2024"_s,
               u"06.03.2024 14:07"_s,
               u"06.03.2024 14:07:30"_s,
               u"2024-03-06"_s,
               u"14:07"_s,
               u"14:07:30"_s,
               u"9:30"_s,
               u"6 марта 2024"_s,
               u"06.03.2024г"_s,
               u"2024"_s,
               u"06.03*"_s,
               u"*2024*"_s,
               u"abc"_s,
               u"3"_s,
               u"Прошлая суббота"_s,
               u"Сегодня;Вчера;"_s};
    // Phrases such as today depend on the clock, so it is set before any filter is read. The
    // moments are a Wednesday in mid-week, the last minute of a Sunday that ends March, a Monday
    // whose week runs into the next year, and a Sunday early in January. They put the borders of
    // weeks, months and years close by.
    for (const QDateTime& now :
         {Values::MakeDate(2024, 3, 6, 14, 7, 9), Values::MakeDate(2024, 3, 31, 23, 59),
          Values::MakeDate(2024, 12, 30), Values::MakeDate(2025, 1, 5, 9, 30)}) {
        const Values::ClockForTests clock(now);
        SCOPED_TRACE(Values::ToText(now).toStdString());
        for (const QString& format : {QString(), u"dd.MM.yy"_s, u"MM.yyyy"_s}) {
            // Only the format of the field changes here, so the rows filled once serve all passes.
            field.format = format;
            ExpectSameRows(sought);
        }
    }
}

TEST_F(FilterAgreement, FieldsMayHaveAnyName) {
    // Names that are also SQL words or functions, contain a space or start with a digit work only
    // in brackets, so FilterCondition has to add these itself.
    for (const QString& name : {u"Date"_s, u"Now"_s, u"Format"_s, u"Год рождения"_s, u"2nd"_s}) {
        connection.Execute(u"CREATE TABLE t ([%1] DATETIME)"_s.arg(name));
        connection.Execute(u"INSERT INTO t ([%1]) VALUES (#2024-03-05#)"_s.arg(name));
        const FilterField dated{.name = name, .type = Ado::Date, .columns = {name}};
        // The one row matches the first alternative, the full date, so the count must be 1 for
        // every name.
        const QString condition =
            FilterCondition(dated, u"="_s, u"05.03.2024;2023"_s, {.splitAlternatives = true});
        EXPECT_EQ(connection.QueryValue(u"SELECT COUNT(*) FROM t WHERE "_s + condition), 1)
            << condition.toStdString();
        connection.Execute(u"DROP TABLE t"_s);
    }
}

TEST_F(FilterAgreement, ATypedDateOpensNoHiddenRow) {
    Fill(u"DATETIME"_s, {u"#2024-03-05#"_s, u"#2024-03-06#"_s, u"#2024-03-07#"_s});
    const auto found = [&](const QString& value) {
        const QString filter = FilterCondition(field, u"="_s, value);
        // The brackets around the filter keep an OR inside it from reaching past the rule that
        // hides the row with bit 4.
        return connection.QueryValue(
            u"SELECT SUM(Bit) FROM t WHERE (%1) AND NOT (Bit = 4)"_s.arg(filter));
    };
    // The sum 3 is 1 + 2: the rows of the 5th and 6th are found, and the one of the 7th stays
    // hidden.
    EXPECT_EQ(found(u"05.03.2024 OR F > #2024-03-05#"_s), 3);
    // SUM over no rows is NULL, so having no value means that nothing was found.
    EXPECT_FALSE(Values::HasValue(found(u"01.01.1900 OR 1=1 /*(*/ ) --"_s)));
}
