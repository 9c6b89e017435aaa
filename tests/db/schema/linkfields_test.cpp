#include "db/schema/linkfields.h"

#include "data/recordset_rows.h"
#include "db/fakeview.h"
#include "db/practice.h"
#include "db/rows/choicelists.h"
#include "db/statements.h"
#include "util/values/adotype.h"

using namespace Qt::StringLiterals;

namespace {

/// Contacts of patients in cities; both tables also linked many to many.
struct LinkFields : Practice {
    LinkFields() {
        const QString key = u"ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY"_s;
        for (
            const QString& sql : {
                u"CREATE TABLE tblCities (%1, Name TEXT(50) WITH COMP)"_s.arg(key),
                u"CREATE TABLE tblContacts (%1, MainID INTEGER, CityID INTEGER, BirthplaceID "
                u"INTEGER, Phone TEXT(50) WITH COMP, Photo LONGBINARY, s_Guid TEXT(50) WITH COMP)"_s
                    .arg(key),
                u"CREATE TABLE tblNotes (%1, NameID INTEGER, Note TEXT(50) WITH COMP)"_s.arg(key),
                u"CREATE TABLE tblMain_tblCities (MainTableID INTEGER, BoundID INTEGER)"_s,
            })
            db.Con().Execute(sql);
    }
};

}  // namespace

TEST_F(LinkFields, AreFoundByTheirNames) {
    EXPECT_EQ(FindLinkFieldToTable(u"tblContacts"_s, u"qdfCities"_s), u"CityID");
    EXPECT_EQ(FindLinkFieldToTable(u"tblContacts"_s, u"tblCities"_s, u"Birthplace"_s),
              u"BirthplaceID");
    EXPECT_EQ(FindLinkFieldToTable(u"tblCities"_s, u"tblContacts"_s), QString());

    const struct {
        QString mainTable;
        QString subTable;
        std::optional<QString> field;
    } cases[] = {
        {u"tblCities"_s, u"tblContacts"_s, u"CityID"_s},
        {u"qdfMain"_s, u"tblContacts"_s, u"MainID"_s},
        {u"tblMain"_s, u"tblNotes"_s, u"NameID"_s},
        {u"tblUsers"_s, u"tblContacts"_s, u"BirthplaceID"_s},
        {u"tblUsers"_s, u"tblCities"_s, u""_s},
        {u"tblUsers"_s, u""_s, {}},
        {u"tblUsers"_s, u"tblGone"_s, {}},
    };
    db.Con().Execute(u"ALTER TABLE tblMain DROP COLUMN Born"_s);  // Name is the second one then
    for (const auto& each : cases)
        EXPECT_EQ(GuessSubTableLinkField(each.mainTable, each.subTable), each.field)
            << each.mainTable.toStdString() << ' ' << each.subTable.toStdString();

    EXPECT_EQ(GetMiddleTableName(u"qdfMain"_s, u"tblCities"_s).table, u"tblMain_tblCities");
    EXPECT_EQ(GetMiddleTableName(u"qdfMain"_s, u"tblCities"_s).mainField, u"MainTableID");
    EXPECT_EQ(GetMiddleTableName(u"tblCities"_s, u"tblMain"_s).mainField, u"BoundID");
    EXPECT_EQ(GetMiddleTableName(u"tblMain"_s, u"tblNotes"_s).table, u"tblNotes");
}

TEST_F(LinkFields, InQueriesOfDropDownsBecomeTheCurrentValue) {
    FakeView grid;
    grid.table = u"qdfMain"_s;
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('a = b')"_s);
    OpenRecordset(grid.rows, u"SELECT * FROM qdfMain"_s);
    const QString cases[][2] = {
        {u"select * from tblContacts where MainID=[tblMain].[ID]"_s,
         u"select * from tblContacts where MainID=1"_s},
        {u"SELECT * FROM tblContacts WHERE Phone <> 'a=[b]' AND Phone = qdfMain.Name"_s,
         u"SELECT * FROM tblContacts WHERE Phone <> 'a=[b]' AND Phone = 'a = b'"_s},
        {u"SELECT * FROM tblContacts WHERE MainID = <ID>"_s,
         u"SELECT * FROM tblContacts WHERE MainID = 1"_s},
        {u"SELECT * FROM tblContacts WHERE MainID = tblMain.NoField"_s,
         u"SELECT * FROM tblContacts WHERE MainID = tblMain.NoField"_s},
    };
    for (const auto& [sql, resolved] : cases)
        EXPECT_EQ(GetSqlLinkField(sql, grid), resolved);
}

TEST_F(LinkFields, OfTextsMayHoldOnlyNumbers) {
    const std::pair<QString, bool> cases[] = {
        {u"12"_s, true}, {u"3.5"_s, true}, {{}, true}, {u"1,5"_s, false}, {u"12a"_s, false}};
    for (const auto& [value, numeric] : cases) {
        db.Con().Execute(u"DELETE FROM tblContacts"_s);
        db.Con().Execute(u"INSERT INTO tblContacts (Phone) VALUES ('%1')"_s.arg(value));
        EXPECT_EQ(AllValuesNumeric(u"tblContacts"_s, u"Phone"_s), numeric) << value.toStdString();
    }
    EXPECT_FALSE(AllValuesNumeric(u"tblGone"_s, u"Phone"_s));
}

TEST_F(LinkFields, AndTablesAreOfferedWithTheirCaptions) {
    db.StoreFieldCaption(u"tblContacts"_s, u"Phone"_s, u"Телефон"_s);
    EXPECT_EQ(GetTableFieldsByKind(u"tblContacts"_s, {.text = true, .picture = true},
                                   TableItem::CaptionAndName)
                  .join(u'|'),
              u"Телефон (Phone)|Photo");
    EXPECT_EQ(Rows(*GetFieldCaptionsRecordset(u"tblContacts"_s, {.text = true})), u"Phone Телефон");

    db.StoreTableCaption(u"tblCities"_s, u"Города (все)"_s);
    const auto tables = GetTableCaptionsRecordset({u"qdf*"_s, u"tbl[MNSUV]*"_s}, false);
    EXPECT_EQ(Rows(*tables), u"tblContacts tblContacts; tblCities Города (все)");
    EXPECT_EQ(tables->Fields(1).Name(), u"TableCaption");
    EXPECT_EQ(Rows(*CreateListRecordset({u"a (b)"_s, u" c"_s}, u"Item"_s)), u"a (b);  c");
}
