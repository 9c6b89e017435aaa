/*
 * Exercises the functions that walk, search, count, reorder, renumber, empty and format the rows
 * of a recordset. The fixture stores three patients in tblMain and leaves a recordset open on the
 * view qdfMain, so a test starts on the first row with the IDs 1 to 3 below it. The tests then act
 * through that recordset or by SQL, and check the table, the returned text or the position of the
 * cursor. Within a test many checks start from where the one before left the cursor, so their
 * order matters. ListRows does without the fixture and fills a recordset in memory.
 */
#include "data/recordset_rows.h"
#include "db/currenterror.h"
#include "db/fakeview.h"
#include "db/practice.h"
#include "db/rows/columnvalues.h"
#include "db/rows/fieldtexts.h"
#include "db/rows/navigation.h"
#include "db/rows/rowoperations.h"
#include "db/rows/rowsearch.h"
#include "db/statements.h"
#include "util/values/date.h"

using namespace Qt::StringLiterals;

namespace {

/// Patients in an open recordset.
struct RowsOfTable : Practice {
    // The rows differ in what the later checks need: a date with a time, a NULL date and a date
    // without a time, an empty City that is not NULL, and one paid record.
    RowsOfTable() {
        for (const QString& values : {
                 u"'Анна', 'Ржев', #1990-03-05 10:15:00#, 1"_s,
                 u"'Борис', 'Тверь', NULL, 0"_s,
                 u"'Вера', '', #2001-12-31#, 0"_s,
             })
            db.Con().Execute(
                u"INSERT INTO tblMain (Name, City, Born, Paid) VALUES (%1)"_s.arg(values));
        OpenRecordset(rows, u"SELECT * FROM qdfMain"_s);
    }
    // Reads the names from the table and not from the open recordset, so it shows what was really
    // stored. Sorting by ID makes an exchange of contents visible as another order of names.
    QString Names() {
        return JoinQueryFieldValues(u"SELECT Name FROM tblMain ORDER BY ID"_s, {},
                                    {.separator = u" "_s});
    }

    Recordset rows;
};

}  // namespace

TEST_F(RowsOfTable, AreWalkedWithoutLeavingThem) {
    RecordsetMovePrevious(&rows);
    EXPECT_EQ(RecordsetPosition(&rows), 1);
    RecordsetMoveLast(&rows);
    RecordsetMoveNext(&rows);
    EXPECT_EQ(RecordsetPosition(&rows), 3);
    // The recordset's own MoveNext can step past the last row, which the helper must not do.
    // Called from there, the helper has to end on row 3 again.
    rows.MoveNext();
    RecordsetMoveNext(&rows);
    EXPECT_EQ(RecordsetPosition(&rows), 3);

    EXPECT_TRUE(FindRecordByKey(&rows, u"Name"_s, u"Борис"_s));
    // Neither a key without a row nor an unknown field may move the cursor: the position stays 2,
    // where Борис was found.
    EXPECT_FALSE(FindRecordByKey(&rows, u"[ID]"_s, 99));
    EXPECT_FALSE(FindRecordByKey(&rows, u"NoField"_s, 1));
    EXPECT_EQ(RecordsetPosition(&rows), 2);

    EXPECT_EQ(CountRecords(&rows), 3);
    // The values are alternatives: Ржев matches the first row and the empty text the third, which
    // gives 2. The comparison minds the case, so ржев matches none.
    EXPECT_EQ(CountRecords(&rows, u"City"_s, {u"Ржев"_s, u""_s}), 2);
    EXPECT_EQ(CountRecords(&rows, u"City"_s, {u"ржев"_s}), 0);

    Recordset closed;
    // A recordset that was never opened and a null pointer both count as having no rows: moving
    // does nothing, searching fails, and position and count add up to 0.
    for (Recordset* nothing : {&closed, static_cast<Recordset*>(nullptr)}) {
        RecordsetMoveFirst(nothing);
        RecordsetMoveNext(nothing);
        EXPECT_FALSE(FindRecordByKey(nothing, u"ID"_s, 1));
        EXPECT_EQ(RecordsetPosition(nothing) + CountRecords(nothing), 0);
    }
}

TEST_F(RowsOfTable, TellWhetherSomethingIsUnsaved) {
    FakeView view;
    // The recordset of the view is not open yet, and the answer must still be a plain false.
    EXPECT_FALSE(GridHasPendingEdit(&view));
    OpenRecordset(view.rows, u"SELECT * FROM tblMain"_s);
    EXPECT_FALSE(GridHasPendingEdit(&view));
    // Setting a value starts an edit that lasts until it is saved or cancelled. CancelUpdate below
    // ends it, so that afterwards isAdding alone accounts for the true answer.
    view.rows.Fields(u"City"_s).SetValue(u"Клин"_s);
    EXPECT_TRUE(GridHasPendingEdit(&view));
    view.rows.CancelUpdate();
    view.isAdding = true;
    EXPECT_TRUE(GridHasPendingEdit(&view));
    // A record that is being added has no place among the rows yet, so with the view given the
    // position is 0.
    EXPECT_EQ(RecordsetPosition(&view.rows, &view), 0);
}

TEST_F(RowsOfTable, ChangePlacesWithTheirNeighbours) {
    EXPECT_FALSE(MoveRecordUp(&rows));
    // The contents change places, not the rows: the IDs stay, and the cursor follows the moved
    // record to position 2. City is named as a field to leave alone, so Ржев stays at ID 1
    // although Борис is there now, while Born, Name and Paid are exchanged. The last column is the
    // length of the name, worked out by the view, hence 5 for Борис and 4 for Анна.
    EXPECT_TRUE(MoveRecordDown(&rows, u"City"_s));
    EXPECT_EQ(RecordsetPosition(&rows), 2);
    EXPECT_EQ(Rows(rows),
              u"1  Борис Ржев False 5; 2 05.03.1990 10:15:00 Анна Тверь True 4; "
              u"3 31.12.2001 Вера  False 4");
    EXPECT_TRUE(MoveRecordUp(&rows));
    EXPECT_EQ(Names(), u"Анна Борис Вера");
    rows.MoveLast();
    EXPECT_FALSE(MoveRecordDown(&rows));

    // An exchange writes two rows. This guard throws after the second write, when the first one
    // has already been made, so the checks below show that both are taken back and the cursor is
    // on Вера again.
    struct FailingSecond : RecordsetGuard {
        bool MayLeaveRow() override { return true; }
        void RowWritten() override {
            if (++saves == 2)
                throw DbError::Locked({});
        }
        int saves = 0;
    } guard;
    rows.SetGuard(&guard);
    EXPECT_FALSE(MoveRecordUp(&rows));
    // The error does not reach the caller as an exception: the function returns false and leaves
    // the cause in CurrentError.
    EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::Locked);
    EXPECT_EQ(Names(), u"Анна Борис Вера");
    EXPECT_EQ(RecordsetPosition(&rows), 3);
    EXPECT_EQ(rows.Fields(u"Name"_s).Value(), u"Вера"_s);
}

TEST_F(RowsOfTable, OfOtherTablesStayWhenRowsChangePlaces) {
    db.Con().Execute(u"INSERT INTO tblVisits (MainID, Notes) VALUES (1, 'a')"_s);
    db.Con().Execute(u"INSERT INTO tblVisits (MainID, Notes) VALUES (2, 'b')"_s);
    OpenRecordset(rows,
                  u"SELECT tblVisits.*, tblMain.Name FROM tblVisits LEFT JOIN tblMain ON "
                  u"tblVisits.MainID = tblMain.ID"_s);
    // In a join only the fields of the visits are exchanged. Visit 1 now has the MainID 2 and the
    // note b, and the name beside it follows from that key, while the patients keep their names.
    EXPECT_TRUE(MoveRecordDown(&rows));
    EXPECT_EQ(Names(), u"Анна Борис Вера");
    EXPECT_EQ(Rows(rows), u"1 2  b Борис; 2 1  a Анна");
}

TEST_F(RowsOfTable, AreEmptiedOrTheFailureIsTold) {
    Recordset fixed;
    OpenRecordset(fixed, u"SELECT * FROM tblMain"_s, {.cursor = Recordset::Static});
    // A static recordset can't be emptied, and the refusal must leave its three rows.
    EXPECT_FALSE(EmptyRecordset(&fixed));
    EXPECT_EQ(fixed.RecordCount(), 3);
    EXPECT_TRUE(EmptyRecordset(&rows));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s), 0);
    // Without a recordset the table is found by its name. A table that doesn't exist gives false,
    // not an exception.
    EXPECT_TRUE(EmptyRecordset(nullptr, u"tblUsers"_s));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblUsers"_s), 0);
    EXPECT_FALSE(EmptyRecordset(nullptr, u"tblGone"_s));
}

TEST(ListRows, AreNumbered) {
    Recordset rows;
    rows.AppendField(u"Name"_s, Ado::VarChar);
    rows.AppendField(u"Order"_s, Ado::Integer);
    rows.Open();
    for (const auto& [name, order] :
         {std::pair(u"Report7"_s, 1), {u"Other"_s, 3}, {u"Report"_s, 4}}) {
        rows.AddNew();
        rows.Fields(0).SetValue(name);
        rows.Fields(1).SetValue(order);
        rows.Update();
    }
    rows.SetFilter(u"[Order] > 1"_s);
    // The filter leaves Other 3 and Report 4. Sorted downwards, Report comes first and gets 5,
    // then Other gets 6, while the hidden Report7 keeps 1. The caller's filter has to be in force
    // again afterwards.
    EXPECT_TRUE(RenumberRecordsetField(&rows, u"Order"_s, {.start = 5, .sort = u"Order DESC"_s}));
    EXPECT_EQ(rows.Filter(), u"[Order] > 1");
    rows.SetFilter({});
    EXPECT_EQ(Rows(rows), u"Report7 1; Other 6; Report 5");
    // With a prefix the number is put behind it, and rows that don't begin with it are passed
    // over: Report7 becomes Report1, Report becomes Report2, and Other stays.
    EXPECT_TRUE(RenumberRecordsetField(&rows, u"Name"_s, {.prefix = u"Report"_s}));
    EXPECT_EQ(Rows(rows), u"Report1 1; Other 6; Report2 5");
    EXPECT_FALSE(RenumberRecordsetField(&rows, u"NoField"_s));
}

TEST_F(RowsOfTable, AreSearchedByValue) {
    // The text may list several keys; 2 has a row, 15 has none.
    EXPECT_EQ(FindRecordsetValue(&rows, u"ID"_s, u"2, 15"_s, u"Name"_s), u"Борис"_s);
    EXPECT_EQ(RecordsetPosition(&rows), 2);
    // A search that fails returns an invalid value, and here it leaves the cursor on the last row
    // instead of the row it came from.
    EXPECT_FALSE(FindRecordsetValue(&rows, u"ID"_s, u"9"_s, u"Name"_s, true).isValid());
    EXPECT_EQ(RecordsetPosition(&rows), 3);
    EXPECT_EQ(LookupRecordsetValue(&rows, u"City='Ржев'"_s, u"Name"_s), u"Анна"_s);
    EXPECT_EQ(LookupRecordsetValue(&rows, u"City='Клин'"_s, u"Name"_s, u"none"_s), u"none"_s);

    EXPECT_TRUE(RecordsetRowExists(&rows, u"City"_s, u"Тверь"_s));
    EXPECT_TRUE(RecordsetRowExists(&rows, u"City"_s, u"Тверь"_s, u"Name"_s, u"Борис"_s));
    // Both values must be in the same row. Анна exists, but not in Тверь.
    EXPECT_FALSE(RecordsetRowExists(&rows, u"City"_s, u"Тверь"_s, u"Name"_s, u"Анна"_s));
    EXPECT_TRUE(RecordsetColumnHasValue(&rows, u"Born"_s));

    // The third row repeats two values, Paid and the number of letters.
    EXPECT_EQ(FindRepeatingField(&rows), u"Paid");
    rows.MoveFirst();
    EXPECT_EQ(GetExampleFieldName(&rows), u"ID");
    EXPECT_EQ(GetExampleFieldName(&rows, {.skipKey = true}), u"NameCalc");
}

TEST_F(RowsOfTable, AddUpAmounts) {
    db.Con().Execute(u"INSERT INTO tblVisits (Price) VALUES (10)"_s);
    OpenRecordset(rows, u"SELECT * FROM tblVisits"_s);
    // The amount comes as text with a decimal comma. The last argument true adds to the stored
    // value, so two rounds give 10 + 5.1 + 5.1 = 20.2; false below replaces it with 3.
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(AccumulateRecordsetValue(&rows, u"ID=1"_s, u"Price"_s, u"5,1"_s, true));
    EXPECT_EQ(Value(u"SELECT Price FROM tblVisits"_s), 20.2);
    EXPECT_TRUE(AccumulateRecordsetValue(&rows, u"ID=1"_s, u"Price"_s, 3, false));
    // No row has the ID 2, so nothing is written and the price stays 3.
    EXPECT_FALSE(AccumulateRecordsetValue(&rows, u"ID=2"_s, u"Price"_s, 3, false));
    EXPECT_EQ(Value(u"SELECT Price FROM tblVisits"_s), 3.0);
}

TEST_F(RowsOfTable, JoinTheirValues) {
    // Without a field name the first column is taken, hence 1;2. A limit of 0 joins nothing, and
    // an unknown field gives an empty text. As literals the values can be put into SQL: text in
    // quotes, dates between # signs with a time only if there is one, and NULL as a word.
    const struct {
        QString field;
        ColumnValuesOptions options;
        QString joined;
    } cases[] = {
        {u"Name"_s, {}, u"Анна, Борис, Вера"_s},
        {{}, {.separator = u";"_s, .limit = 2}, u"1;2"_s},
        {u"Name"_s, {.limit = 0}, {}},
        {u"Name"_s, {.asLiterals = true, .filter = u"ID > 1"_s}, u"'Борис', 'Вера'"_s},
        {u"Born"_s, {.asLiterals = true}, u"#1990-03-05 10:15:00#, NULL, #2001-12-31#"_s},
        {u"NoField"_s, {}, {}},
    };
    // The cases share one recordset, so a filter left behind by one would show in the next: Born
    // gives three values right after the case with ID > 1.
    for (const auto& each : cases)
        EXPECT_EQ(JoinColumnValues(&rows, each.field, each.options), each.joined);
    EXPECT_EQ(JoinQueryFieldValues(u"SELECT Name FROM tblGone"_s, {}), QString());
}

TEST_F(RowsOfTable, ShowTheirFields) {
    db.Con().Execute(u"INSERT INTO tblVisits (Price, Notes) VALUES (1234.5, 'a\r\nb\n\nc')"_s);
    Recordset visits;
    OpenRecordset(visits, u"SELECT * FROM tblVisits"_s);
    // Field names are found whatever their case. The default value stands in both for an unknown
    // field and for a NULL, as in MainID, which the visit was stored without. A run of line breaks
    // becomes one separator, so the empty line between b and c leaves a single space.
    const struct {
        Recordset* rows;
        QString field;
        FieldTextOptions options;
        QVariant shown;
    } cases[] = {
        {&rows, u"paid"_s, {}, 1},
        {&rows, u"Paid"_s, {.format = u"Да/Нет"_s}, u"Да"_s},
        {&rows, u"Born"_s, {}, Values::MakeDate(1990, 3, 5, 10, 15)},
        {&rows, u"Born"_s, {.format = u"MM.yyyy"_s}, u"03.1990"_s},
        {&rows, u"NoField"_s, {.defaultValue = u"none"_s}, u"none"_s},
        {&visits, u"MainID"_s, {.defaultValue = u"none"_s}, u"none"_s},
        {&visits, u"Price"_s, {.format = u"Денежный"_s}, u"1\u00a0234,50р."_s},
        {&visits, u"Price"_s, {.asText = true}, u"1234,5"_s},
        {&visits, u"Notes"_s, {.lineBreak = u" "_s}, u"a b c"_s},
    };
    for (const auto& each : cases)
        EXPECT_EQ(GetFieldText(each.rows, each.field, each.options), each.shown)
            << each.field.toStdString();
    // Here fields are counted from 0, so 2 is Name, after ID and Born. ColumnNumbersToFieldNames
    // below counts from 1, where Name is 3 and 0 stands for no field.
    EXPECT_EQ(GetFieldText(&rows, 2), u"Анна"_s);
    EXPECT_EQ(GetFieldTextWithCaption(&rows, u"ID"_s, u"="_s), u"ID=1");
    EXPECT_EQ(GetNextFieldName(&rows, u"Name"_s), u"City");
    EXPECT_EQ(GetNextFieldName(&rows, u"NameCalc"_s), QString());
    EXPECT_EQ(ColumnNumbersToFieldNames(u"1_0_3"_s, &rows, true), u"ID_''_Name");

    // The format is stored under its Russian name; the last argument true asks for the English
    // one. A field without a stored format gives an empty text in either language.
    db.StoreSetting(u"tblVisits.Price.Format"_s, u"Денежный"_s);
    EXPECT_EQ(GetFieldFormatSetting(visits, u"Price"_s, false), u"Денежный");
    EXPECT_EQ(GetFieldFormatSetting(visits, u"Price"_s, true), u"Currency");
    EXPECT_EQ(GetFieldFormatSetting(visits, u"Notes"_s, true), QString());

    // City has another number than 1 and is left out; so is Born, although its number is the same
    // as that of Name.
    db.StoreSetting(u"tblMain.LinkButtons"_s, u"City=2 Name=1 Born=1"_s);
    EXPECT_EQ(GetLinkButtonsText(u"tblMain"_s), u"Name");
}

TEST_F(RowsOfTable, GetOneFieldUpdated) {
    // The function returns the statement, with the quote in the value doubled, and the test runs
    // it. It is addressed to the view, yet the change must arrive in tblMain.
    const QString sql = UpdateCurrentRecordField(&rows, u"Name"_s, u"O'Neil"_s, u"ID"_s, 2);
    EXPECT_EQ(sql, u"UPDATE qdfMain SET Name = 'O''Neil' WHERE ID = 2");
    EXPECT_TRUE(ExecuteSql(sql));
    EXPECT_EQ(Names(), u"Анна O'Neil Вера");
    rows.MoveLast();
    // Filling sets the fields of the current row, and Update stores them. COUNT(Born) skips NULL,
    // so with the date of Вера gone only that of Анна is left.
    FillRecordFields(&rows, Values::Null());
    rows.Update();
    EXPECT_EQ(Value(u"SELECT COUNT(Born) FROM tblMain"_s), 1);
}
