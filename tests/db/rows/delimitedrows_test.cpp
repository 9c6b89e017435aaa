/*
 * Checks the conversion between recordsets and delimited text, in which a bar separates columns
 * and a tilde, or the separator of a ListFormat, separates rows. TextToRecordset builds the
 * columns from given names and fills them, and RecordsetRowsToText writes them back, whole or
 * filtered. The tests compare both directions, because reading tolerates more than writing
 * produces. The last ones cover the typing of columns, the sorting of number lists and the text
 * made from a single record.
 */
#include "db/rows/delimitedrows.h"

#include "data/recordset_rows.h"
#include "db/practice.h"
#include "util/values/adotype.h"

using namespace Qt::StringLiterals;

namespace {

const QString filterColumns = u"TurnOn Conj Field Op Value"_s;
// Just the row separator differs from the default; columns are still separated by a bar.
const ListFormat byReturn{.rowSeparator = u"\r"_s};
const ListFormat byLine{.rowSeparator = u"\r\n"_s};

}  // namespace

TEST(DelimitedRows, AreReadAndWrittenAlike) {
    // Longer than the 65535 characters that a 16-bit length can count.
    const QString memo(70000, u'Ж');
    // The written text may differ from the one read. Short rows are filled up, so a|b~c becomes
    // a|b~c|, and rows without values are dropped on writing. With the columns Order and Name,
    // x|a|b|c keeps just a: Order can't hold x, and b and c have no column. A tilde still
    // separates rows when the format asks for a return, but is written as a return.
    const struct {
        const char* what;
        QString text;
        ListFormat format;
        QString names;
        QString rows;
        QString written;
    } cases[] = {
        {"filters",
         u"1|И|City|=|Ржев~0||ID|>|5"_s,
         {},
         filterColumns,
         u"True И City = Ржев; False  ID > 5"_s,
         u"1|И|City|=|Ржев~0||ID|>|5"_s},
        {"no names", u"a|b~c"_s, {}, {}, u"a b; c "_s, u"a|b~c|"_s},
        {"colour rules kept with a tilde",
         u"a|b~c|d"_s,
         byReturn,
         {},
         u"a b; c d"_s,
         u"a|b\rc|d"_s},
        {"menu items", u"a|1\r\nb|0"_s, byLine, u"Name Visible"_s, u"a True; b False"_s,
         u"a|1\r\nb|0"_s},
        {"what a column can't hold, and more than there are columns",
         u"x|a|b|c"_s,
         {},
         u"Order Name"_s,
         u" a"_s,
         u"|a"_s},
        {"rows without values", u"|~a|~"_s, {}, {}, u" ; a ;  "_s, u"a|"_s},
        {"a long text", memo, {}, u"Value"_s, memo, memo},
    };
    for (const auto& each : cases) {
        const auto rows = TextToRecordset(each.text, each.format, {.names = each.names});
        EXPECT_EQ(Rows(*rows), each.rows) << each.what;
        EXPECT_EQ(RecordsetRowsToText(rows.get(), each.format), each.written) << each.what;
    }
    // Without text and names there are no columns, so the recordset is never opened. Writing such
    // a recordset must still work and gives the default text.
    EXPECT_EQ(TextToRecordset({})->GetState(), Recordset::Closed);
    EXPECT_EQ(RecordsetRowsToText(TextToRecordset({}).get(), {}, {.defaultText = u"none"_s}),
              u"none");
}

TEST(DelimitedRows, KeepTheirShapeWhateverTheirValuesHold) {
    for (const ListFormat& format : {ListFormat(), byReturn, byLine}) {
        for (const int count : {1, 2}) {
            const auto rows = CreateRecordsetFromColumns(
                {{.dataField = u"Name"_s}, {.dataField = u"Value"_s}}, true);
            for (int i = 0; i < count; ++i) {
                rows->AddNew();
                // The value holds the separators of all three formats. Its own text is not
                // compared after reading; the checks are that it adds no row and doesn't push g
                // out of the second column.
                rows->Fields(0).SetValue(u"a|b~c\r\nd\re\nf"_s);
                rows->Fields(1).SetValue(u"g"_s);
                rows->Update();
            }
            const auto read = TextToRecordset(RecordsetRowsToText(rows.get(), format), format);
            EXPECT_EQ(read->RecordCount(), count);
            EXPECT_EQ(read->Fields(1).Value(), u"g"_s);
        }
    }
}

// A filter value of -1 finds the rows where TurnOn is true. The pattern [FV]* picks the columns
// Field and Value, which leaves ID|5 of the second row.
TEST(DelimitedRows, CanBeWrittenInPart) {
    const auto rows =
        TextToRecordset(u"1|И|City|=|Ржев~0|И|ID|=|5"_s, {}, {.names = filterColumns});
    rows->MoveLast();
    EXPECT_EQ(
        RecordsetRowsToText(rows.get(), {}, {.filterField = u"TurnOn"_s, .filterValue = u"-1"_s}),
        u"1|И|City|=|Ржев");
    EXPECT_EQ(RecordsetRowsToText(
                  rows.get(), {},
                  {.filterField = u"Field"_s, .filterValue = u"ID"_s, .fieldPattern = u"[FV]*"_s}),
              u"ID|5");
    // Writing walks through the rows but has to return to the one that was current, here the
    // second.
    EXPECT_EQ(rows->AbsolutePosition(), 2);
}

// Some names decide by themselves: Field1 stays text even with the sample 5. A name that says
// nothing, such as City, leaves the choice to the sample, where 12 is a whole number and 3,5 with
// its comma a fraction.
TEST(DelimitedRows, TypeTheirColumnsByNameAndSample) {
    const struct {
        QString name;
        QString sample;
        int type;
    } cases[] = {
        {u"UserID"_s, {}, Ado::Integer},      {u"Field2"_s, {}, Ado::LongVarChar},
        {u"Field1"_s, u"5"_s, Ado::VarChar},  {u"StartDate"_s, {}, Ado::Date},
        {u"TurnOn"_s, {}, Ado::Boolean},      {u"City"_s, {}, Ado::VarChar},
        {u"City"_s, u"3,5"_s, Ado::Double},   {u"City"_s, u"12"_s, Ado::Integer},
        {u"City"_s, u"Да"_s, Ado::Boolean},   {u"City"_s, u"05.03.2005"_s, Ado::Date},
        {u"City"_s, u"Ржев"_s, Ado::VarChar},
    };
    for (const auto& each : cases)
        EXPECT_EQ(GetFieldTypeByName(each.name, each.sample), each.type)
            << each.name.toStdString() << ' ' << each.sample.toStdString();
}

TEST(DelimitedRows, SortNumbers) {
    // Sorted as numbers, since as text 10 would come before 3; the second 5 is dropped.
    EXPECT_EQ(SortNumberList(u"5, 3, 5, 10, -2"_s), u"-2, 3, 5, 10");
    EXPECT_EQ(SortNumberList({}), QString());
}

TEST_F(Practice, RecordsAreToldForReminders) {
    db.StoreFieldCaption(u"tblMain"_s, u"Name"_s, u"Имя"_s);
    Recordset rows;
    db.Con().Execute(u"INSERT INTO tblMain (Name, City, Paid) VALUES ('Анна', '', 1)"_s);
    rows.Open(u"SELECT * FROM qdfMain"_s, db.Con());
    // The empty town is skipped. The caption was stored for tblMain but is found through qdfMain,
    // while Paid has none and appears under its own name.
    EXPECT_EQ(GetRecordFieldsText(&rows, u"Name, City, Paid"_s,
                                  {.skipEmpty = true, .captionsOf = u"qdfMain"_s}),
              u"Имя:|Анна~Paid:|Да");
    // The asterisks select by pattern, so the calculated field NameCalc is included as well.
    EXPECT_EQ(GetRecordFieldsText(&rows, u"*Name*"_s), u"Name|Анна~NameCalc|4");
    EXPECT_EQ(GetRecordFieldsText(nullptr, {}), QString());
}
