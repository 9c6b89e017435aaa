/*
 * Checks the functions that create, change, read and trim the SQL of stored views on a small
 * database of clients and orders. Most tests create views, run one operation and then look at the
 * view's columns, its text and the settings stored under its fields. Settings belong to the
 * picture because removing a field must also remove what was stored for it, and nothing stored for
 * fields of similar name. Refused operations must leave both text and settings unchanged.
 */
#include "db/schema/views.h"

#include "db/currenterror.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/schema/dropping.h"
#include "db/tables/fields.h"

using namespace Qt::StringLiterals;

namespace {

/// Orders of clients, who have a telephone too, and views of every kind on them.
struct Views : Practice {
    // Both tables have a Phone, with 12 for the client and 34 for the order, so a value read
    // through a join tells which table it came from. The order points to client 1, the first
    // number that the counter gives.
    Views() {
        for (const QString& sql : {
                 u"CREATE TABLE tblClients (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                 u"Name TEXT(50) WITH COMP, Phone TEXT(50) WITH COMP)"_s,
                 u"CREATE TABLE tblOrders (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                 u"ClientID INTEGER, Code_1 TEXT(50) WITH COMP, Phone TEXT(50) WITH COMP)"_s,
                 u"INSERT INTO tblClients (Name, Phone) VALUES ('Анна', '12')"_s,
                 u"INSERT INTO tblOrders (ClientID, Code_1, Phone) VALUES (1, 'A', '34')"_s,
             })
            db.Con().Execute(sql);
    }

    // The value is the same for each name, so a later look at a setting tells only whether it is
    // still there: x when kept, empty when removed.
    void Set(const QStringList& names) {
        for (const QString& name : names)
            db.StoreSetting(name, u"x"_s);
    }
    QString Columns(const QString& view) { return GetTableFieldNames(view).join(u' '); }

    MessageLog told;
};

}  // namespace

TEST_F(Views, KeepTheirTextWhenANewOneIsRefused) {
    Set({u"qdfMain.NameCalc.Caption"_s});
    const QString before = db.Cat().ViewText(u"qdfMain"_s);
    // In turn: an unknown column, a view that reads itself, a statement other than SELECT, two
    // statements in one text, and no text.
    const QStringList refused = {
        u"SELECT Missing FROM tblMain"_s,
        u"SELECT * FROM qdfMain"_s,
        u"DELETE FROM tblMain"_s,
        u"SELECT * FROM tblMain; DROP TABLE tblMain"_s,
        u""_s,
    };
    for (const QString& sql : refused) {
        EXPECT_FALSE(CreateView(u"qdfMain"_s, sql)) << sql.toStdString();
        EXPECT_TRUE(CurrentError::Last());
        EXPECT_FALSE(ChangeViewSQL(u"qdfMain"_s, sql));
    }
    // Both functions refuse each text, yet the log holds one error per text: five for ten refused
    // calls. The first begins with ChangeViewSQL, so the refusal by CreateView before it was not
    // logged; CurrentError is where that one shows.
    EXPECT_EQ(told.errors.size(), refused.size());
    EXPECT_TRUE(told.errors.first().startsWith(u"ChangeViewSQL|"))
        << told.errors.first().toStdString();
    EXPECT_EQ(db.Cat().ViewText(u"qdfMain"_s), before);
    EXPECT_EQ(Stored(u"qdfMain.NameCalc.Caption"_s), u"x");

    // Line breaks become single spaces and the closing semicolon goes, but the two spaces inside
    // the quoted literal have to survive.
    EXPECT_TRUE(ChangeViewSQL(u"qdfMain"_s, u"SELECT ID,\r\n'a  b' AS Text_\r\nFROM tblMain;"_s));
    EXPECT_EQ(GetViewDefinition(u"qdfMain"_s), u"SELECT ID, 'a  b' AS Text_ FROM tblMain");
    // A view may not take the name of a table; the table must still be there with its columns
    // afterwards.
    EXPECT_FALSE(CreateView(u"tblMain"_s, u"SELECT 1 AS A"_s));
    EXPECT_EQ(Columns(u"tblMain"_s), u"ID Born Name City Paid");
}

TEST_F(Views, TellTheirParts) {
    ASSERT_TRUE(CreateView(u"qdfOrders"_s,
                           u"SELECT a.ID, a.Phone FROM [tblOrders] AS a "
                           "WHERE a.ClientID = 5 ORDER BY a.Phone;"_s));
    // The brackets and the alias are stripped from the table name, while the condition keeps its
    // alias as written and ends before ORDER BY.
    EXPECT_EQ(GetViewBaseTable(u"qdfOrders"_s), u"tblOrders");
    EXPECT_EQ(GetViewCondition(u"qdfOrders"_s), u"a.ClientID = 5");
    EXPECT_EQ(GetViewCondition(u"qdfMain"_s), u"");
    // A table and an unknown name both give an empty definition, so a caller can't tell the two
    // apart by this result.
    EXPECT_EQ(GetViewDefinition(u"tblOrders"_s), u"");
    EXPECT_EQ(GetViewDefinition(u"qdfMissing"_s), u"");

    ASSERT_TRUE(CreateView(u"qdfPhones"_s, u"SELECT Phone AS Tel FROM tblOrders"_s));
    EXPECT_EQ(GetViewsUsingTable(u"tblOrders"_s), QStringList({u"qdfOrders"_s, u"qdfPhones"_s}));
    // With a field given, qdfPhones is no longer listed, although it reads Phone, because it shows
    // it under the name Tel.
    EXPECT_EQ(GetViewsUsingTable(u"tblOrders"_s, u"Phone"_s), QStringList(u"qdfOrders"_s));
    // The third argument names a view to leave out; an empty field means that the whole table is
    // asked about.
    EXPECT_EQ(GetViewsUsingTable(u"tblOrders"_s, {}, u"qdfOrders"_s), QStringList(u"qdfPhones"_s));
}

TEST_F(Views, LoseTheFieldOfOneTableOnly) {
    // This view shows the phones of both tables. Only the order's own column goes; WhoCalc, which
    // joins the client's name to that phone, stays as a column.
    ASSERT_TRUE(CreateView(u"qdfOrders"_s,
                           u"SELECT tblOrders.ID, tblOrders.Phone, a.Phone AS ClientPhoneCalc, "
                           "a.Name & ' ' & tblOrders.Phone AS WhoCalc FROM tblOrders "
                           "LEFT JOIN tblClients AS a ON tblOrders.ClientID = a.ID"_s));
    ASSERT_TRUE(
        CreateView(u"qdfClients"_s,
                   u"SELECT tblClients.Name, tblOrders.Phone AS OrderPhoneCalc FROM "
                   "tblClients LEFT JOIN tblOrders ON tblOrders.ClientID = tblClients.ID"_s));
    // The star names no field, so its text has nothing to remove. The view above it does name
    // Phone, and loses both that column and L, which is calculated from it alone.
    ASSERT_TRUE(CreateView(u"qdfAll"_s, u"SELECT * FROM tblOrders"_s));
    ASSERT_TRUE(CreateView(u"qdfOverAll"_s, u"SELECT ID, Phone, LEN(Phone) AS L FROM qdfAll"_s));
    // Here the field is two views away from its table and has changed its name twice, from Phone
    // to OrderPhoneCalc to Tel.
    ASSERT_TRUE(
        CreateView(u"qdfOverClients"_s, u"SELECT Name, OrderPhoneCalc AS Tel FROM qdfClients"_s));
    ASSERT_TRUE(CreateView(u"qdfOnlyPhones"_s, u"SELECT Phone FROM tblOrders"_s));
    // These share a view, a table or a field name with the ones that go, but none of them
    // describes the Phone of tblOrders. One has a number in front, as user settings do.
    const QStringList staying = {u"qdfOrders.ClientPhoneCalc.Caption"_s, u"qdfOrders.ID.Caption"_s,
                                 u"tblClients.Phone.Caption"_s, u"2.qdfClients.Name.Width"_s};
    const QStringList going = {u"qdfOrders.Phone.Caption"_s, u"12.qdfOrders.Phone.Width"_s,
                               u"qdfAll.Phone.Caption"_s, u"qdfOverClients.Tel.Caption"_s};
    Set(staying + going);

    // The views are rewritten while the column still exists, and the table loses it afterwards.
    ASSERT_TRUE(DeleteFieldFromViews(u"tblOrders"_s, u"Phone"_s));
    ASSERT_TRUE(DropDbColumn(u"tblOrders"_s, u"Phone"_s));
    EXPECT_EQ(Columns(u"qdfOrders"_s), u"ID ClientPhoneCalc WhoCalc");
    EXPECT_EQ(Columns(u"qdfClients"_s), u"Name");
    EXPECT_EQ(Columns(u"qdfAll"_s), u"ID ClientID Code_1");
    EXPECT_EQ(Columns(u"qdfOverAll"_s), u"ID");
    EXPECT_EQ(Columns(u"qdfOverClients"_s), u"Name");
    // The client's phone is 12; a result of 34 would mean that the order's phone had been kept
    // under this name.
    EXPECT_EQ(Value(u"SELECT ClientPhoneCalc FROM qdfOrders"_s).toString(), u"12");
    for (const QString& name : staying)
        EXPECT_EQ(Stored(name), u"x") << name.toStdString();
    for (const QString& name : going)
        EXPECT_EQ(Stored(name), u"") << name.toStdString();
    // Asks through the database object as well, which must agree with what is stored.
    EXPECT_EQ(db.GetDbSetting(u"12.qdfOrders.Phone.Width"_s), u"");

    // A view that showed nothing else waits for the field to return.
    EXPECT_EQ(Columns(u"qdfOnlyPhones"_s), u"");
    // The column returns with another type. The view finds it again by name, without being created
    // anew.
    db.Con().Execute(u"ALTER TABLE tblOrders ADD COLUMN Phone INTEGER"_s);
    EXPECT_EQ(Columns(u"qdfOnlyPhones"_s), u"Phone");
    EXPECT_EQ(told.errors, QStringList());
}

TEST_F(Views, LoseSettingsOfThatFieldOnly) {
    // In a LIKE pattern an underscore matches any character, so Code_1 would also match CodeA1.
    // The test proves that the settings of the second field are not swept away with those of the
    // first.
    db.Con().Execute(u"ALTER TABLE tblOrders ADD COLUMN CodeA1 INTEGER"_s);
    ASSERT_TRUE(CreateView(u"qdfOrders"_s, u"SELECT ID, Code_1, CodeA1 FROM tblOrders"_s));
    Set({u"qdfOrders.Code_1.Caption"_s, u"qdfOrders.CodeA1.Caption"_s,
         u"tblOrders.Code_1.Caption"_s});
    // Only the view loses the field, so the caption stored under the table itself remains.
    ASSERT_TRUE(RemoveFieldFromViewSql(u"qdfOrders"_s, u"Code_1"_s));
    EXPECT_EQ(Columns(u"qdfOrders"_s), u"ID CodeA1");
    EXPECT_EQ(Stored(u"qdfOrders.Code_1.Caption"_s), u"");
    EXPECT_EQ(Stored(u"qdfOrders.CodeA1.Caption"_s), u"x");
    EXPECT_EQ(Stored(u"tblOrders.Code_1.Caption"_s), u"x");
}

TEST_F(Views, TakeAnotherFormula) {
    ASSERT_TRUE(
        ReplaceFormulaInViewSql(u"qdfMain"_s, u"NameCalc"_s, u"LEN([Name])"_s, u"[Name] & '!'"_s));
    db.Con().Execute(u"INSERT INTO tblMain (Name) VALUES ('Анна')"_s);
    EXPECT_EQ(Value(u"SELECT NameCalc FROM qdfMain"_s).toString(), u"Анна!");

    const QString before = db.Cat().ViewText(u"qdfMain"_s);
    // The old formula matches this time, but the new one names no existing column, so the view is
    // left as it was and one error is logged.
    EXPECT_FALSE(
        ReplaceFormulaInViewSql(u"qdfMain"_s, u"NameCalc"_s, u"[Name] & '!'"_s, u"Missing + 1"_s));
    EXPECT_EQ(told.errors.size(), 1);
    // The new formula is fine here, but the old one given is not what the column holds, and that
    // alone is enough to refuse.
    EXPECT_FALSE(ReplaceFormulaInViewSql(u"qdfMain"_s, u"NameCalc"_s, u"Other"_s, u"1"_s));
    EXPECT_EQ(db.Cat().ViewText(u"qdfMain"_s), before);
}

TEST_F(Views, TellWhatANewRecordNeedsToShow) {
    // The expected result is written as field, bar and value; an empty one means that no default
    // can be derived. Only one comparison of a field with a number or a text by an equals sign
    // gives a default. Brackets, a table name in front and a trailing ORDER BY do not matter, and
    // an equals sign inside the quotes belongs to the value.
    const struct {
        QString condition;
        QString needed;
    } cases[] = {
        {u"[City] = 'Ржев = 1' ORDER BY Name"_s, u"City|Ржев = 1"_s},
        {u"(ID = 2010)"_s, u"ID|2010"_s},
        {u"Paid = -1"_s, u"Paid|-1"_s},
        {u"[tblMain].City = 'Ржев'"_s, u"City|Ржев"_s},
        {u"City = Name"_s, {}},
        {u"ID >= 5"_s, {}},
        {u"City = 'Ржев' AND ID = 1"_s, {}},
        {u"City = 'Ржев' & 'a'"_s, {}},
        {u"Born = #2020-01-01#"_s, {}},
    };
    for (const auto& [condition, needed] : cases) {
        // The same view name is used for each condition, so this also relies on CreateView
        // replacing a view that exists.
        ASSERT_TRUE(CreateView(u"qdfSome"_s, u"SELECT * FROM tblMain WHERE "_s + condition));
        const std::optional<ViewDefault> found = GetQueryDefaultValue(u"qdfSome"_s);
        // The missing result is turned into an empty string so that both outcomes can be compared
        // in one line.
        EXPECT_EQ(found ? found->field + u'|' + found->value : QString(), needed)
            << condition.toStdString();
    }
    // A new visit has no City of its own to fill in, so the condition on the joined table gives
    // nothing.
    ASSERT_TRUE(CreateView(u"qdfSome"_s,
                           u"SELECT tblVisits.* FROM tblVisits LEFT JOIN tblMain ON "
                           u"MainID = tblMain.ID WHERE tblMain.City = 'Ржев'"_s));
    EXPECT_FALSE(GetQueryDefaultValue(u"qdfSome"_s)) << "another table's field";
    EXPECT_FALSE(GetQueryDefaultValue(u"qdfMain"_s));
    EXPECT_FALSE(GetQueryDefaultValue(u"tblMain"_s));
}
