/*
 * Checks what the program finds out about tables, views and fields: whether they exist, what they
 * are called, which table stands behind a view and whether its rows can be edited. The answers
 * must follow changes that another connection makes to the file at once. A tbl name and a qdf name
 * with the same ending form a pair, and captions and base tables are looked up through it. The
 * later tests cover new names and captions for fields and SQL literals by field type.
 */
#include "db/tables/tables.h"

#include "db/practice.h"
#include "db/statements.h"
#include "db/tables/fields.h"

using namespace Qt::StringLiterals;

namespace {

struct Tables : Practice {};

}  // namespace

TEST_F(Tables, AreKnownAsSoonAsTheyAreThere) {
    host.starting = true;
    EXPECT_FALSE(TableExists(u"tblCities"_s));
    EXPECT_EQ(GetCounterpartTable(u"qdfCities"_s), QString());
    CDb other;
    other.Con().Open(path);
    // The table is made through the other connection, so db gets no notice of it and has to find
    // it in the file. The same holds for dropping it.
    other.Con().Execute(u"CREATE TABLE tblCities (ID AutoIncrement PRIMARY KEY, City TEXT(50))"_s);
    EXPECT_TRUE(TableExists(u"tblCities"_s));
    EXPECT_EQ(GetCounterpartTable(u"qdfCities"_s), u"tblCities");
    // Field names are matched without regard to letter case and outer spaces. Table names are not,
    // as the check of TBLMAIN shows.
    EXPECT_TRUE(FieldExistsInTable(u"tblCities"_s, u" city "_s));
    other.Con().Execute(u"DROP TABLE tblCities"_s);
    EXPECT_FALSE(TableExists(u"tblCities"_s));
    EXPECT_FALSE(FieldExistsInTable(u"tblCities"_s, u"City"_s));

    EXPECT_FALSE(TableExists(u"TBLMAIN"_s));
    EXPECT_EQ(GetCounterpartTable(u"tblMain"_s), u"qdfMain");
    // No view qdfVisits exists, so the table has no counterpart; the matching name alone is not
    // enough.
    EXPECT_EQ(GetCounterpartTable(u"tblVisits"_s), QString());
    db.Con().Close();
    EXPECT_FALSE(TableExists(u"tblMain"_s));
    EXPECT_TRUE(GetTablesList().isEmpty());
}

TEST_F(Tables, AreListedWithoutServiceNames) {
    // A link table counts as a service name and is listed only on request.
    db.Con().Execute(u"CREATE TABLE tblMain_Visits (MainID INTEGER)"_s);
    db.StoreSetting(u"tblVisits.Caption"_s, u"Визиты"_s);
    EXPECT_EQ(GetTablesList().join(u' '), u"tblMain tblSettings tblUsers tblVisits qdfMain");
    EXPECT_EQ(GetTablesList({.views = false, .service = true}).join(u' '),
              u"tblMain tblMain_Visits tblSettings tblUsers tblVisits");
    db.StoreTableCaption(u"tblMain"_s, u"Пациенты"_s, true);
    db.StoreTableCaption(u"tblUsers"_s, u"Врачи"_s);
    // The list is ordered by caption and not by name. The view and its table both show Пациенты.
    EXPECT_EQ(GetTablesCollection({}, TableItem::CaptionAndName, {u"tblSettings"_s}).join(u", "),
              u"Визиты (tblVisits), Врачи (tblUsers), Пациенты (qdfMain), Пациенты (tblMain)");
    EXPECT_EQ(GetDbObjectType(u"qdfMain"_s, true), u"представление (VIEW)");
    EXPECT_EQ(GetDbObjectType(u"Main"_s), QString());
}

TEST_F(Tables, BehindAViewAreItsPairOrTheFirstThatItShows) {
    // qdfDebts has no table tblDebts, so the first table of its FROM counts, and qdfOldDebts leads
    // there through qdfDebts. qdfVisits shows rows of tblMain, but its pair tblVisits goes first.
    for (const QString& sql : {
             u"CREATE VIEW qdfDebts AS SELECT V.*, M.Name FROM tblVisits AS V "
             u"INNER JOIN tblMain AS M ON V.MainID = M.ID"_s,
             u"CREATE VIEW qdfOldDebts AS SELECT * FROM qdfDebts"_s,
             u"CREATE VIEW qdfVisits AS SELECT ID FROM tblMain"_s,
         })
        db.Con().Execute(sql);
    const struct {
        QString name;
        QString table;
    } cases[] = {
        {u"tblMain"_s, u"tblMain"_s},     {u"[qdfMain]"_s, u"tblMain"_s},
        {u"qdfDebts"_s, u"tblVisits"_s},  {u"qdfOldDebts"_s, u"tblVisits"_s},
        {u"qdfVisits"_s, u"tblVisits"_s}, {u"tblGone"_s, {}},
        {u"x] WHERE 1=1 --"_s, {}},       {{}, {}},
    };
    for (const auto& each : cases)
        EXPECT_EQ(GetBaseTable(each.name), each.table) << each.name.toStdString();
    EXPECT_TRUE(IsSameBaseTable(u"qdfMain"_s, u"tblMain"_s));
    // A table that is not there has no base table, and two missing answers must not count as the
    // same one.
    EXPECT_FALSE(IsSameBaseTable(u"tblGone"_s, u"tblGone"_s));
}

TEST_F(Tables, TellWithoutAWriteWhetherRowsCanBeEdited) {
    db.Con().Execute(
        u"CREATE VIEW qdfCounted AS SELECT *, (SELECT COUNT(*) FROM tblVisits WHERE "
        u"tblVisits.MainID = tblMain.ID) AS Visits FROM tblMain"_s);
    db.Con().Execute(
        u"CREATE VIEW qdfNamed AS SELECT tblVisits.*, a.Name, a.Visits FROM tblVisits "
        u"LEFT JOIN qdfCounted AS a ON tblVisits.MainID = a.ID"_s);
    // The count of changed rows is compared at the end, to prove that no answer was found by
    // trying a write.
    const quint64 changes = db.Con().Changes();
    // Joins and calculated columns do not keep rows from being edited.
    for (const QString& sql : {u"SELECT TOP 5 * FROM qdfMain ORDER BY ID"_s,
                               u"SELECT * FROM qdfCounted"_s, u"SELECT * FROM qdfNamed"_s})
        EXPECT_TRUE(IsUpdatableSource(sql)) << sql.toStdString();
    // Grouping, DISTINCT and an inner SELECT do, and a missing table or an empty text gives false
    // instead of an error.
    for (const QString& sql : {u"SELECT ID FROM (SELECT ID FROM tblMain) AS Chosen"_s,
                               u"SELECT City, COUNT(*) FROM qdfMain GROUP BY City"_s,
                               u"SELECT DISTINCT City FROM tblMain"_s,
                               u"SELECT * FROM tblGone"_s,
                               {}})
        EXPECT_FALSE(IsUpdatableSource(sql)) << sql.toStdString();
    EXPECT_EQ(db.Con().Changes(), changes);
}

TEST_F(Tables, ThatImportsLeftGoWithTheirSettings) {
    // Nothing to delete gives false, so the result tells whether a table was removed.
    EXPECT_FALSE(DeleteTempTables());
    // aTmp1 is there to be spared: in a LIKE pattern the underscore of _Tmp would match its first
    // letter too, and the table would go together with its caption.
    for (const QString& table : {u"_Tmp1"_s, u"aTmp1"_s}) {
        db.Con().Execute(u"CREATE TABLE [%1] (ID INTEGER)"_s.arg(table));
        db.StoreSetting(table + u".Caption"_s, u"Импорт"_s);
    }
    EXPECT_TRUE(DeleteTempTables());
    EXPECT_TRUE(db.CompactNeeded());
    EXPECT_FALSE(TableExists(u"_Tmp1"_s));
    EXPECT_TRUE(TableExists(u"aTmp1"_s));
    EXPECT_EQ(Value(u"SELECT SettingName FROM tblSettings"_s), u"aTmp1.Caption"_s);
}

TEST_F(Tables, FieldsAreFoundByTypeAndName) {
    Recordset rows;
    OpenRecordset(rows, u"SELECT * FROM qdfMain"_s);
    EXPECT_EQ(GetRecordsetFieldNames(&rows).join(u' '), u"ID Born Name City Paid NameCalc");
    EXPECT_EQ(GetTableFieldNames(u"[qdfMain]"_s), GetRecordsetFieldNames(&rows));
    EXPECT_EQ(GetFieldNamesByType(&rows, Ado::Integer), u"ID");
    EXPECT_EQ(GetFieldNamesByType(&rows, Ado::Integer, {.calculated = true, .key = true}),
              QString());
    EXPECT_EQ(GetRecordsetFieldNamesByType(&rows, {Ado::Integer, Ado::Boolean, Ado::Date}),
              u"Paid");
    EXPECT_EQ(GetTextFieldNames(&rows), u"Name");
    // The pattern respects letter case: B* finds Born, b* does not.
    EXPECT_TRUE(RecordsetHasFieldOfType(&rows, Ado::Date, u"B*"_s));
    EXPECT_FALSE(RecordsetHasFieldOfType(&rows, Ado::Date, u"b*"_s));
    // The patterns are tried in turn, not the fields. Gone* finds nothing and *y finds City,
    // before * could take ID, the first field.
    EXPECT_EQ(FindFieldByPatterns(&rows, true, {u"Gone*"_s, u"*y"_s, u"*"_s}), u"City");
    // Brackets are not removed here, unlike in GetTableFieldNames above.
    EXPECT_FALSE(RecordsetHasField(&rows, u"[Name]"_s));
    EXPECT_EQ(GetFieldTypeInRecordset(nullptr, u"Name"_s), 0);

    EXPECT_EQ(GetFieldType(u"tblMain"_s, u"name"_s).size, 50);
    EXPECT_EQ(FindTableFieldLike(u"tblMain"_s, u"C*"_s), u"City");
    // The last argument is the preferred field. Born holds a date, so the first text field is
    // taken instead; City is text and is returned itself.
    EXPECT_EQ(GetFirstTextField(u"tblMain"_s, false, u"Born"_s), u"Name");
    EXPECT_EQ(GetFirstTextField(u"tblMain"_s, false, u"City"_s), u"City");
    db.StoreFieldCaption(u"tblMain"_s, u"Name"_s, u"Фамилия"_s);
    // The caption was stored for the table and is found through the view.
    EXPECT_EQ(GetFirstTextField(u"qdfMain"_s, true), u"Фамилия");
    // Fields appear under their captions where they have one, and 1 marks those that were passed
    // as chosen.
    EXPECT_EQ(GetTableFieldList(u"tblMain"_s, true, QStringList(u"Фамилия"_s)).join(u';'),
              u"ID|0;Born|0;Фамилия|1;City|0;Paid|0");
}

TEST_F(Tables, NewFieldsGetAFreeNameAndCaption) {
    db.Con().Execute(u"CREATE TABLE tblNew (Field1 INTEGER, field7 INTEGER, FieldCalc INTEGER)"_s);
    // With true a number is always added, one above the highest in use: field7 counts despite its
    // small letter, so the answer is Field8 and not the free Field2. With false a number comes
    // only when the name is taken.
    EXPECT_EQ(GetNewFieldName(u"tblNew"_s, u"Field"_s, true), u"Field8");
    EXPECT_EQ(GetNewFieldName(u"tblNew"_s, u"FieldCalc"_s, false), u"FieldCalc2");
    EXPECT_EQ(GetNewFieldName(u"tblNew"_s, u"FieldPic"_s, false), u"FieldPic");

    const QString base = u"Новое поле "_s;
    // A free caption is used without a number, and the space meant to stand before the number is
    // cut off.
    EXPECT_EQ(GetNewFieldCaption(u"tblNew"_s, base), u"Новое поле");
    db.StoreFieldCaption(u"tblNew"_s, u"Field1"_s, u"Новое поле"_s);
    EXPECT_EQ(GetNewFieldCaption(u"tblNew"_s, base), u"Новое поле 2");
    db.StoreFieldCaption(u"tblNew"_s, u"Field7"_s, u"Новое поле 5"_s);
    db.StoreFieldCaption(u"tblNew"_s, u"FieldCalc"_s, u"Новое поле 3"_s);
    // The highest number counts again: with 3 and 5 in use the next is 6, though 2 and 4 are free.
    EXPECT_EQ(GetNewFieldCaption(u"tblNew"_s, base), u"Новое поле 6");
}

TEST_F(Tables, ValuesBecomeLiteralsOfTheirField) {
    // The field's type decides the form: quotes are doubled in text, and a date is read day first.
    // An empty value becomes 0 for a number or a flag but NULL for a date. An unknown field gives
    // NULL even when there is a value.
    const struct {
        QString value;
        QString field;
        QString literal;
    } cases[] = {
        {u"O'Neil"_s, u"Name"_s, u"'O''Neil'"_s},
        {u"05.03.25"_s, u"Born"_s, u"#2025-03-05#"_s},
        {{}, u"ID"_s, u"0"_s},
        {{}, u"Paid"_s, u"0"_s},
        {{}, u"Born"_s, u"NULL"_s},
        {u"1"_s, u"Gone"_s, u"NULL"_s},
    };
    Recordset rows;
    OpenRecordset(rows, u"SELECT * FROM tblMain"_s);
    for (const auto& each : cases) {
        // Both ways, by table name and by open recordset, must give the same literal.
        EXPECT_EQ(ValueToSqlForField(each.value, u"tblMain"_s, each.field), each.literal);
        EXPECT_EQ(FieldValueToSql(each.value, &rows, each.field), each.literal);
    }
    // Without a field name the number is written with a decimal comma and no quotes.
    EXPECT_EQ(FieldValueToSql(61.5, &rows, {}), u"61,5");
}
