/*
 * Checks the SQL built from the rows of a filter bar, both as conditions and as assignments.
 * Filters are written as text, with ~ between rows and | between columns, and become a Recordset
 * that the builders read. Find runs the condition next to a rule that hides one patient, and keeps
 * the condition and the rows in where and filters for later checks. Messages and questions end up
 * in told, whose answer decides how a question is settled.
 */
#include "db/formulas/filters.h"

#include "db/currenterror.h"
#include "db/fakeview.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/rows/columnvalues.h"
#include "db/rows/delimitedrows.h"
#include "db/statements.h"

using namespace Qt::StringLiterals;

namespace {

/// Patients, one of them hidden from the user, and the rows of a filter bar.
struct Filters : Practice {
    Filters() {
        told.answer = true;
        // The hidden patient shares city, day of birth and payment with the first one, so a filter
        // that finds the first would show both if the rule failed.
        for (const QString& values : {
                 u"'Анна', 'Ржев', #2025-03-05 10:15:00#, 1"_s,
                 u"'Борис', 'Тверь', NULL, 0"_s,
                 u"'O''Neil (a;b)', 'Клин', #2001-12-31#, 0"_s,
                 u"'Тайна', 'Ржев', #2025-03-05#, 1"_s,
             })
            db.Con().Execute(
                u"INSERT INTO tblMain (Name, City, Born, Paid) VALUES (%1)"_s.arg(values));
        db.StoreFieldCaption(u"tblMain"_s, u"City"_s, u"Город"_s);
        db.StoreSetting(u"Constants"_s, u"Home|Ржев"_s);
    }

    /// The names that a filter finds under a rule that hides one. Columns: TurnOn Conj
    /// LeftBracket Field Op Value RightBracket.
    QString Find(const QString& filterText) {
        const auto rows = TextToRecordset(
            filterText, {}, {.names = u"TurnOn Conj LeftBracket Field Op Value RightBracket"_s});
        where = BuildWhereFromFilters(rows.get(), u"qdfMain"_s, {}, &bar);
        // Must come after the condition is built, because that step can change the conjunctions in
        // these rows.
        filters = RecordsetRowsToText(rows.get());
        return JoinQueryFieldValues(
            u"SELECT Name FROM qdfMain WHERE (%1) AND NOT (Name = 'Тайна') ORDER BY ID"_s.arg(
                where),
            u"Name"_s, {.separator = u" "_s});
    }

    MessageLog told;
    FakeView bar;
    QString where;
    QString filters;
};

}  // namespace

TEST_F(Filters, FindTheRightRows) {
    // A row with 0 in TurnOn is ignored, so the second case finds two names despite ID = 1. In the
    // fourth, the brackets hold those from Ржев or with a name in Б, and the last row removes the
    // paid ones, which leaves Борис. A row with only the value 2 finds the patient with that ID.
    const struct {
        QString filter;
        QString found;
    } cases[] = {
        {u"1|И||Город|=|ржев|"_s, u"Анна"_s},
        {u"1|И||City|=|Ржев;Тверь|~0|И||ID|=|1|"_s, u"Анна Борис"_s},
        {u"1|||City|=|<Home>|"_s, u"Анна"_s},
        {u"1|И|(|Город|=|Ржев|~1|ИЛИ||Name|Начинается с|Б|)~1|И НЕ||Paid|=|Да|"_s, u"Борис"_s},
        {u"1|И||Born|=|05.03.25|"_s, u"Анна"_s},
        {u"1|И||Born|=||"_s, u"Борис"_s},
        {u"1|И||Name|Содержит|O'Neil (|"_s, u"O'Neil (a;b)"_s},
        {u"1|И||||2|"_s, u"Борис"_s},
        {u"1|И||NameCalc|>|4|"_s, u"Борис O'Neil (a;b)"_s},
    };
    for (const auto& each : cases)
        EXPECT_EQ(Find(each.filter), each.found) << where.toStdString();
}

TEST_F(Filters, NeverShowWhatARuleHides) {
    // The SQL pieces sit in the value, bracket, field and operator columns. Taken literally, the
    // third would give (1=1) OR (City = 'x') AND NOT (...), and since AND binds tighter than OR,
    // the first part alone would select every row.
    for (const QString& filter : {
             u"1|И||Born|=|01.01.1900 OR 1=1 /*(*/ ) --|"_s,
             u"1|И||Born|>|01.01.1900 OR 1=1|"_s,
             u"1|И|1=1) OR (|City|=|x|"_s,
             u"1|И||City|=|x|) OR (1=1"_s,
             u"1|И|)|City|=|Ржев|(~1|ИЛИ||City|=|Ржев|"_s,
             u"1|И||1=1) OR (City|=|x|"_s,
             u"1|И||City|= 'x' OR 1=1 OR City =|x|"_s,
             u"1|И||ID|>|0 OR 1=1|"_s,
         })
        EXPECT_EQ(Find(filter), QString()) << filter.toStdString() << ": " << where.toStdString();
}

TEST_F(Filters, TellWhatCannotBeRead) {
    EXPECT_EQ(Find(u"1|И|((|City|=|Ржев|)"_s), QString());
    // Unequal brackets give a condition that is false for every row, not an empty one, which would
    // not limit anything.
    EXPECT_EQ(where, u"0 = 1");
    EXPECT_TRUE(told.boxes.value(0).startsWith(u"Количество открывающих"));

    struct Grids : FakeHost {
        RecordView* GetGridByDbTable(const QString&) override { return &grid; }
        FakeView grid;
    } grids;
    // Here the grid calls the field by another caption than the stored one, and a filter that uses
    // the grid's caption must still find it.
    grids.grid.boxes = {{.dataField = u"City"_s, .caption = u"Место"_s}};
    EXPECT_EQ(Find(u"1|И||Место|=|Ржев|"_s), u"Анна");
    EXPECT_EQ(Find(u"1|И||Нет такого|=|Ржев|"_s), QString());
    EXPECT_EQ(told.statuses, QStringList(u"Поле 'Нет такого' в таблице 'qdfMain' не найдено!"_s));
}

TEST_F(Filters, AskAboutRowsThatContradictEachOther) {
    // The two active rows want two cities at once, which no patient can have; the inactive row
    // between them does not hide the conflict.
    const QString filter = u"1|И||City|=|Ржев|~0|И||ID|=|1|~1|И||City|=|Тверь|"_s;
    told.answer = false;
    EXPECT_EQ(Find(filter), QString());
    EXPECT_EQ(filters, filter);
    told.answer = true;
    EXPECT_EQ(Find(filter), u"Анна Борис");
    // Agreeing turns the second active И into ИЛИ in the rows themselves, while declining left
    // them as they were. The Conj column is shown in both cases.
    EXPECT_EQ(filters, u"1|И||City|=|Ржев|~0|И||ID|=|1|~1|ИЛИ||City|=|Тверь|");
    EXPECT_EQ(bar.shown, QStringList({u"Conj"_s, u"Conj"_s}));
    EXPECT_EQ(told.questions.size(), 2);
}

TEST_F(Filters, AssignValues) {
    const QString names = u"TurnOn Field Op Value"_s;
    // An assigned value is taken whole, so a AND b;c is neither split nor read as SQL. Добавить
    // appends to the present name, Да becomes True, and an empty value clears the date.
    const auto rows = TextToRecordset(
        u"1|Город|Присвоить|a AND b;c~1|Name|Добавить| IS ~1|Paid|=|Да~1|Born|=|"_s, {}, {names});
    EXPECT_TRUE(ExecuteSql(BuildBulkUpdateSql(rows.get(), u"qdfMain"_s) + u" WHERE ID = 1"_s));
    EXPECT_EQ(Value(u"SELECT City & '|' & Name & '|' & Paid & '|' & Born FROM tblMain"_s),
              u"a AND b;c|Анна IS |True|"_s);

    // The second row does not fit a date, and this must stop the whole update: the valid city in
    // the first row is not written either.
    const auto wrong = TextToRecordset(u"1|City|=|x~1|Born|=|завтрак"_s, {}, {names});
    const QString sql = BuildBulkUpdateSql(wrong.get(), u"qdfMain"_s);
    EXPECT_EQ(CurrentError::Last().description, u"Несоответствие типов полей!");
    EXPECT_FALSE(ExecuteSql(sql));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain WHERE City = 'x'"_s), 0);

    const auto added =
        TextToRecordset(u"Город|O'Neil~Born|31.12.2001~Paid|"_s, {}, {u"Field Value"_s});
    EXPECT_TRUE(ExecuteSql(BuildInsertFromFieldValues(added.get(), u"qdfMain"_s)));
    // The four patients of the fixture come first, so the added one has ID 5. Its empty Paid is
    // stored as False.
    EXPECT_EQ(Value(u"SELECT City & Born & Paid FROM tblMain WHERE ID = 5"_s),
              u"O'Neil31.12.2001False"_s);
}
