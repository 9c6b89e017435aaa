/*
 * Checks how fields and tables are designed: added, changed, renamed and deleted, together with
 * the views, settings and reports that mention them. The fixture stores two patients and a visit.
 * A test hands a design to SaveField, often one that LoadField returned and the test then edited,
 * and reads back the text of the view, the settings or the data. Changes that must fail go through
 * Refusal, which compares the structure and the settings before and after. Many steps build on a
 * view or an index that an earlier step of the same test made.
 */
#include "data/presence.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/schema/design/fielddeletion.h"
#include "db/schema/design/fielddesign.h"
#include "db/schema/design/tabledesign.h"
#include "db/schema/indexes.h"
#include "db/schema/views.h"
#include "db/settings/trigger.h"
#include "db/tables/fields.h"
#include "util/machine/regstore.h"

using namespace Qt::StringLiterals;
using Kind = FieldDesign::Kind;
using Uniqueness = FieldProperties::Uniqueness;

namespace {

const QString patients = u"tblMain"_s;
const QString visits = u"tblVisits"_s;

struct Design : Practice {
    Design() {
        // Both patients live in Ржев, so City can't be made unique. The visit below belongs to
        // patient 2, which is why joins through MainID find Пётр.
        Run(u"INSERT INTO tblMain (Name, City) VALUES ('Анна', 'Ржев')"_s);
        Run(u"INSERT INTO tblMain (Name, City) VALUES ('Пётр', 'Ржев')"_s);
        Run(u"INSERT INTO tblVisits (MainID, Price, Notes) VALUES (2, 10, 'осмотр')"_s);
        db.StoreFieldCaption(patients, u"Name"_s, u"Имя"_s, true);
    }

    void Run(const QString& sql) { db.Con().Execute(sql); }
    QString Text(const QString& view) { return db.Cat().ViewText(view); }

    /// The structure and all settings as one text.
    QString Everything() {
        // sqlite_schema holds the SQL of the tables, views and indexes, so a change to one of them
        // or to a setting alters this text. A part without rows would be NULL and would make the
        // whole text NULL, because || passes NULL on.
        Statement all(db.Con().File(),
                      "SELECT (SELECT group_concat(sql) FROM sqlite_schema) || "
                      "(SELECT group_concat(SettingName || SettingValue) FROM tblSettings)");
        all.Step();
        return all.Text(0);
    }
    /// Returns why the change was refused, and checks that it left no trace.
    QString Refusal(const std::function<void()>& change) {
        // Taken before the change is tried, so that a change which fails halfway shows as a
        // difference.
        const QString before = Everything();
        try {
            change();
        } catch (const DbError& error) {
            EXPECT_EQ(Everything(), before);
            return error.Text();
        }
        // Nothing was thrown, so the change has been made and stays in the database for the steps
        // that follow.
        return u"(accepted)"_s;
    }
    // Editing a loaded design is how a test renames a field: the design still knows the field it
    // was loaded from, so a new name renames it instead of adding another.
    void Change(const QString& table, const QString& field,
                const std::function<void(FieldDesign&)>& edit) {
        FieldDesign design = LoadField(table, field);
        edit(design);
        SaveField(design);
    }
    // Describes a field of the visits that shows a field of the patients. The key is the column of
    // tblVisits that points to the patient's ID; if it doesn't exist yet, saving creates it.
    static FieldDesign Joined(const QString& name, const QString& field, const QString& key) {
        return {.table = visits,
                .name = name,
                .kind = Kind::Joined,
                .properties = {.caption = name},
                .source = {patients, field, key, u"ID"_s},
                .createForeignKey = true};
    }

    MessageLog told;
};

}  // namespace

TEST_F(Design, AStoredFieldJoinsItsViewWhichKeepsTheRest) {
    ReplaceView(u"qdfVisits"_s,
                u"SELECT tblVisits.ID, m.Name AS WhoCalc FROM tblVisits LEFT JOIN "
                u"tblMain AS m ON MainID = m.ID WHERE Price > 0 ORDER BY Price"_s);
    const FieldProperties properties{.caption = u"Город"_s,
                                     .linkButton = LinkKind::Web,
                                     .required = true,
                                     .unique = Uniqueness::Warning,
                                     .lookups = {u"Ржев"_s, u"Тверь"_s}};
    SaveField({.table = visits, .name = u"City"_s, .properties = properties});
    // The new column goes to the end of the list, while the alias, the join, the condition and the
    // order stay word for word.
    EXPECT_EQ(Text(u"qdfVisits"_s),
              u"SELECT tblVisits.ID, m.Name AS WhoCalc, tblVisits.City FROM tblVisits LEFT JOIN "
              "tblMain AS m ON MainID = m.ID WHERE Price > 0 ORDER BY Price");
    EXPECT_TRUE(LoadField(u"qdfVisits"_s, u"City"_s).properties == properties);

    // What was set from the table is taken back from the view.
    Change(u"qdfVisits"_s, u"City"_s, [](FieldDesign& f) { f.properties = {u"Город"_s}; });
    EXPECT_TRUE(LoadField(visits, u"City"_s).properties == FieldProperties{u"Город"_s});

    // A picture field is not saved under the name asked for but as FieldPic, so its caption is
    // looked up by the returned name. The proposed caption is reworded too and keeps its number,
    // 3.
    const SavedField picture = SaveField({.table = patients,
                                          .name = u"Photo"_s,
                                          .type = u"Картинка"_s,
                                          .properties = {u"Новое поле 3"_s}});
    EXPECT_EQ(CaptionOf(patients, picture.name), u"Картинка 3");
    EXPECT_EQ(GetTableFieldNames(u"qdfMain"_s).join(u' '),
              u"ID Born Name City Paid FieldPic NameCalc");
}

TEST_F(Design, AViewThatIsMadeAnewKeepsItsSettings) {
    // Saving a calculated field needs the view and so creates it again. Settings still stored for
    // the view win over those of the table, as Totals shows; what the view lacks, such as the mask
    // of City, is copied from the table.
    Run(u"DROP VIEW qdfMain"_s);
    Set(u"qdfMain.Totals"_s, u"Имя|Сумма"_s);
    Set(u"tblMain.Totals"_s, u"Город|Сумма"_s);
    Set(u"tblMain.City.EditMask"_s, u">L"_s);
    SaveField({.table = patients,
               .name = u"LenCalc"_s,
               .kind = Kind::Calculated,
               .properties = {.caption = u"Длина"_s, .formula = u"Len([Name])"_s}});
    EXPECT_EQ(Stored(u"qdfMain.Totals"_s), u"Имя|Сумма");
    EXPECT_EQ(Stored(u"qdfMain.City.EditMask"_s), u">L");
}

TEST_F(Design, ANewFieldIsOnTheCardThatNamesItsFieldsAndIsHiddenByNoRule) {
    // The first group names a field and the second holds just a pattern, so new fields belong on
    // the first, Карта. The placeholder marks where they are expected.
    const QString card =
        u"Left|9~Group1Caption|Карта~Group1Fields|Name%1~Group2Caption|Ещё~Group2Fields|*Pic"_s;
    Set(u"qdfMain.EditProperties"_s, card.arg(u", City"_s));
    Set(u"tblVisits.EditProperties"_s, card.arg(QString()));
    // Two rules are separated by a carriage return, and the last part of each lists the fields it
    // governs. A new field joins the list that has fields; the empty one stays empty, and the rule
    // of the other table is not touched.
    Set(u"qdfMain.ConditionalVisibility"_s, u"Paid|=|Да|Name\rCity|=|Ржев|"_s);
    const QString visitsRule = u"Price|>|0|Price"_s;
    Set(u"tblVisits.ConditionalVisibility"_s, visitsRule);

    // Who works in the table adds to the card of its view too.
    const SavedField saved =
        SaveField({.table = patients, .name = u"Species"_s, .properties = {u"Вид"_s}});
    EXPECT_TRUE(saved.messages[0].text.endsWith(u"на вкладке \"Карта\"."));
    EXPECT_EQ(Stored(u"qdfMain.EditProperties"_s), card.arg(u", City, Species"_s));
    EXPECT_EQ(Stored(u"qdfMain.ConditionalVisibility"_s), u"Paid|=|Да|Name, Species\rCity|=|Ржев|");
    EXPECT_EQ(Stored(u"tblVisits.ConditionalVisibility"_s), visitsRule);

    // The number of the record is typed only where its name can't be.
    FieldDesign who = Joined(u"WhoCalc"_s, u"Name"_s, u"OwnerID"_s);
    // With this set the joined field itself takes the input, so OwnerID is not put on the card.
    // PayerCalc below comes without it, and there PayerID is added in front.
    who.properties.otherTableFieldInput = true;
    SaveField(who);
    // The card was stored for tblVisits and is read from the view, which was created by this save
    // and took the settings over. The new name follows after a space, since this list had no
    // commas, unlike the card of qdfMain.
    EXPECT_EQ(Stored(u"qdfVisits.EditProperties"_s), card.arg(u" WhoCalc"_s));
    SaveField(Joined(u"PayerCalc"_s, u"Name"_s, u"PayerID"_s));
    EXPECT_EQ(Stored(u"qdfVisits.EditProperties"_s), card.arg(u" WhoCalc PayerID PayerCalc"_s));
    EXPECT_EQ(Stored(u"qdfVisits.ConditionalVisibility"_s),
              u"Price|>|0|Price, WhoCalc, PayerID, PayerCalc");
}

TEST_F(Design, JoinedFieldsShareAJoinOnlyThroughTheSameKey) {
    // Both settings show the visits through their table. The first joined field creates the view
    // qdfVisits, and they must then lead to the view, or the new field would not be seen there.
    Set(u"2.VisibleTabs"_s, u"qdfMain|1~tblVisits|1"_s);
    Set(u"tblMain.SubTables"_s, u"tblVisits|Один-ко-многим|MainID|=|ID||0"_s);
    const SavedField first = SaveField(Joined(u"WhoCalc"_s, u"Name"_s, u"MainID"_s));
    EXPECT_TRUE(first.viewWasCreated);
    EXPECT_EQ(Stored(u"2.VisibleTabs"_s), u"qdfMain|1~qdfVisits|1");
    EXPECT_TRUE(Stored(u"tblMain.SubTables"_s).startsWith(u"qdfVisits|"));

    // The leading equals sign and the line break are typed by the user but not kept: the formula
    // is read back below as [Price] * 2.
    SaveField({.table = visits,
               .name = u"TwiceCalc"_s,
               .kind = Kind::Calculated,
               .properties = {.caption = u"Вдвое"_s, .formula = u" = [Price]\n* 2"_s}});
    SaveField(Joined(u"TownCalc"_s, u"City"_s, u"MainID"_s));
    EXPECT_TRUE(SaveField(Joined(u"PayerCalc"_s, u"Name"_s, u"PayerID"_s)).foreignKeyWasCreated);
    // Three joined fields need two joins: WhoCalc and TownCalc both go through MainID, while
    // PayerCalc goes through PayerID and so may find another patient.
    EXPECT_EQ(Text(u"qdfVisits"_s).count(u" JOIN "_s), 2);
    // The new key is empty in the existing visit, so it is filled to give PayerCalc a name. The
    // row then reads Пётр and Ржев through MainID 2, Анна through PayerID 1, and 20 as twice the
    // price of 10.
    Run(u"UPDATE tblVisits SET PayerID = 1"_s);
    EXPECT_EQ(
        Value(u"SELECT WhoCalc & TownCalc & PayerCalc & TwiceCalc FROM qdfVisits"_s).toString(),
        u"ПётрРжевАнна20");
    EXPECT_EQ(LoadField(u"qdfVisits"_s, u"PayerCalc"_s).source.foreignKey, u"PayerID");
    EXPECT_EQ(LoadField(u"qdfVisits"_s, u"TwiceCalc"_s).properties.formula, u"[Price] * 2");
}

TEST_F(Design, AJoinedFieldComesFromTheTableOfAViewOnlyWhenNothingChanges) {
    // The table may replace its view only if the view gives the same field for the same rows. An
    // alias that puts City under Name changes the value, a condition leaves rows out, and an inner
    // join may drop or repeat them; each of these gives an empty name.
    const std::pair<QString, QString> cases[] = {
        {u"SELECT * FROM tblMain"_s, patients},
        {u"SELECT ID, City AS Name FROM tblMain"_s, {}},
        {u"SELECT * FROM tblMain WHERE City <> ''"_s, {}},
        {u"SELECT tblMain.* FROM tblMain INNER JOIN tblVisits ON MainID = tblMain.ID"_s, {}},
    };
    for (const auto& [sql, table] : cases) {
        ReplaceView(u"qdfMain"_s, sql);
        FieldDesign field = Joined(u"NameCalc"_s, u"Name"_s, u"MainID"_s);
        field.source.otherTable = u"qdfMain"_s;
        EXPECT_EQ(FindTableOfSource(field), table) << sql.toStdString();
    }
}

TEST_F(Design, AJoinedFieldMultipliesNoRecord) {
    // Who is the column the rows are grouped by, so no value comes twice. Same has equal values
    // but is an expression, and that is not accepted as proof that they are unique.
    ReplaceView(u"qdfSums"_s,
                u"SELECT MainID AS Who, MainID + 0 AS Same, SUM(Price) AS Total FROM "
                u"tblVisits GROUP BY MainID"_s);
    // Here the join runs from the patient's ID to a key in the other table. If that key can
    // repeat, a patient would appear once for each match, so the first attempt through MainID has
    // to be refused.
    const auto join = [](const QString& table, const QString& field, const QString& key) {
        return [=] {
            SaveField({.table = patients,
                       .name = u"OtherCalc"_s,
                       .kind = Kind::Joined,
                       .properties = {u"Из другой: "_s + field},
                       .source = {table, field, u"ID"_s, key}});
        };
    };
    EXPECT_TRUE(Refusal(join(visits, u"Price"_s, u"MainID"_s)).contains(u"Уникальные значения"_s));
    EXPECT_NE(Refusal(join(u"qdfSums"_s, u"Total"_s, u"Same"_s)), u"(accepted)");
    join(u"qdfSums"_s, u"Total"_s, u"Who"_s)();
    // With a unique index on MainID the join refused above becomes possible. The field made from
    // qdfSums has to be renamed first, because the next one is saved under the same name,
    // OtherCalc.
    AddUniqueIndex(visits, {u"MainID"_s});
    Change(u"qdfMain"_s, u"OtherCalc"_s, [](FieldDesign& f) { f.name = u"TotalCalc"_s; });
    join(visits, u"Price"_s, u"MainID"_s)();
    // Patient 2 has one visit for 10, so the sum and the price are both 10.
    EXPECT_EQ(Value(u"SELECT TotalCalc + OtherCalc FROM qdfMain WHERE ID = 2"_s), 20);

    // The key of a join stays unique as long as a view needs it.
    const auto change = [&](Uniqueness unique, const QStringList& fields) {
        return [=, this] {
            Change(visits, u"MainID"_s, [&](FieldDesign& f) {
                f.properties.unique = unique;
                f.uniqueFields = fields;
            });
        };
    };
    const QString reason = Refusal(change(Uniqueness::None, {}));
    EXPECT_EQ(reason.section(u'\n', -1), u"\"Из другой: Price\" (qdfMain.OtherCalc)");
    // An index over MainID and Price together still lets MainID repeat, so it is refused for the
    // same reason as no index at all.
    EXPECT_EQ(Refusal(change(Uniqueness::Index, {u"MainID"_s, u"Price"_s})), reason);
    EXPECT_FALSE(DeleteIndex(visits, u"MainID"_s));
    // Another type is allowed, but it must not cost the key its uniqueness.
    Change(visits, u"MainID"_s, [](FieldDesign& f) { f.type = u"Текстовый"_s; });
    EXPECT_TRUE(TellsRowsApart(visits, u"MainID"_s));
    // Once the view no longer joins through the key, the same change that was refused above goes
    // through.
    ASSERT_TRUE(RemoveFieldFromViewSql(u"qdfMain"_s, u"OtherCalc"_s));
    change(Uniqueness::None, {})();
    EXPECT_FALSE(HasUniqueIndex(visits, u"MainID"_s));
}

TEST_F(Design, ARenamedFieldIsRenamedWhereItIsMeantAndNowhereElse) {
    // Now both tables have a field called Name, so each mention has to be traced to its table
    // before it may be changed.
    Run(u"ALTER TABLE tblVisits ADD COLUMN Name TEXT(9)"_s);
    // The name is used in brackets of both kinds and also as a quoted text, which is data and must
    // stay.
    ReplaceView(u"qdfAbove"_s, u"SELECT (Name) & 'Name' AS A FROM qdfMain WHERE [Name] > ''"_s);
    ReplaceView(u"qdfVisits"_s,
                u"SELECT tblVisits.Name, a.Name AS WhoCalc FROM tblVisits LEFT JOIN "
                u"qdfMain a ON MainID = a.ID"_s);
    const auto trigger = [](const QString& sql) { return TriggersToText({{.sql = sql}}); };
    const auto report = [](const QString& name) {
        return u"<Report>\r\n<txtSql>SELECT %1 FROM qdfMain</txtSql>\r\n</Report>"_s.arg(name);
    };
    // Entries with the same text before and after are those that a plain replacement would spoil.
    // In triggers a name in angle brackets is a value of the record that sets them off, and a bare
    // name belongs to the table in the statement. So for tblVisits the bare names change and
    // <Name> stays, and for tblMain it is the other way round. In SubTables the left side of the
    // link is a field of the visits and the right side one of the patients.
    const struct {
        QString name;
        QString before;
        QString after;
    } settings[] = {
        {u"qdfMain.NameCalc.Formula"_s, u"LEN([Name])"_s, u"LEN([Title])"_s},
        {u"2.qdfMain.GridSort"_s, u"City, Name DESC"_s, u"City, Title DESC"_s},
        {u"2.qdfMain.GridColWidth"_s, u"Name=5 NameCalc=7"_s, u"Title=5 NameCalc=7"_s},
        {u"2.qdfMain.qdfVisits.GridColWidth"_s, u"Name=5"_s, u"Name=5"_s},
        {u"3.FieldsPermissions"_s, u"qdfMain|Name|NO\rtblVisits|Name|RO"_s,
         u"qdfMain|Title|NO\rtblVisits|Name|RO"_s},
        {u"3.RecordsPermissions"_s, u"tblMain|Name|=|Name|NO"_s, u"tblMain|Title|=|Name|NO"_s},
        {u"tblMain.TreeLevels"_s, u"Name|Ascending|FromTable"_s, u"Title|Ascending|FromTable"_s},
        {u"tblMain.ConditionalVisibility"_s, u"Name|=|x|ID, Name"_s, u"Title|=|x|ID, Title"_s},
        {u"tblMain.SubTables"_s, u"tblVisits|Один-ко-многим|Name|=|Name|AND [Name] > <Name>|0"_s,
         u"tblVisits|Один-ко-многим|Name|=|Title|AND [Name] > <Title>|0"_s},
        {u"tblVisits.Triggers"_s, trigger(u"UPDATE tblMain SET Name = <Name> WHERE Name = ''"_s),
         trigger(u"UPDATE tblMain SET Title = <Name> WHERE Title = ''"_s)},
        {u"tblMain.Triggers"_s, trigger(u"INSERT INTO tblVisits (Name) VALUES (<Name>)"_s),
         trigger(u"INSERT INTO tblVisits (Name) VALUES (<Title>)"_s)},
        {u"tblVisits.Notes.LookupsTable"_s, u"qdfMain"_s, u"qdfMain"_s},
        {u"tblVisits.Notes.LookupsTableField"_s, u"Name"_s, u"Title"_s},
        {u"tblVisits.Notes.DefaultValue"_s, u"FORMULA: select Name from tblMain"_s,
         u"FORMULA: select Title from tblMain"_s},
        {u"tblVisits.Name.Caption"_s, u"Name"_s, u"Name"_s},
        {u"tblMain.Title.Required"_s, u"1"_s, {}},
        {u"Report1"_s, report(u"Name"_s), report(u"Title"_s)},
        {u"2.qdfMain.ExportToWord.FileFormula"_s, u"[Name] & ' Name.docx'"_s,
         u"[Title] & ' Name.docx'"_s},
        {u"2.tblVisits.ExportToWord.SaveFileNameInField"_s, u"[Name]"_s, u"[Name]"_s},
        {u"2.tblVisits.ExportToExcel.SaveFileNameInField"_s, u"[tblMain].[Name]"_s,
         u"[tblMain].[Title]"_s},
        {u"2.qdfMain.ToolbarFullString"_s, u"U1|Name|||1|1|OpenFile|/a.sh /[qdfMain].[Name]|"_s,
         u"U1|Name|||1|1|OpenFile|/a.sh /[qdfMain].[Title]|"_s},
        {u"2.Menu"_s, u"m|1|1|Name|OpenFile|/a.sh /[tblMain].[Name]"_s,
         u"m|1|1|Name|OpenFile|/a.sh /[tblMain].[Title]"_s},
    };
    for (const auto& setting : settings)
        Set(setting.name, setting.before);
    Set(u"tblMain.Name.Description"_s, u"стёрто"_s);
    // The list of documents is kept in the registry, under a name that begins with the user's ID.
    // Its fields are renamed, but the second document, which is itself called Name, is not.
    const QString packet = u"%1.qdfMain.Documents"_s.arg(db.UserID());
    SaveRegSetting(packet, u"1|a.docx||[Name]|0|Name\r1|Name||[City]|0|[City]"_s);

    // Name, description and uniqueness change in a single save. The properties are compared as a
    // whole afterwards, so the cleared description must be gone while the caption, which was not
    // edited, moves along. The stray Required setting already stored under Title must not pass to
    // the renamed field.
    Change(u"qdfMain"_s, u"Name"_s, [](FieldDesign& f) {
        f.name = u"Title"_s;
        f.properties.description.clear();
        f.properties.unique = Uniqueness::Index;
    });
    for (const auto& setting : settings)
        EXPECT_EQ(Stored(setting.name), setting.after) << setting.name.toStdString();
    EXPECT_EQ(GetRegSetting(packet), u"1|a.docx||[Title]|0|Title\r1|Name||[City]|0|[City]"_s);
    EXPECT_EQ(Text(u"qdfAbove"_s), u"SELECT (Title) & 'Name' AS A FROM qdfMain WHERE [Title] > ''");
    EXPECT_TRUE(Text(u"qdfVisits"_s).startsWith(u"SELECT tblVisits.Name, a.Title AS WhoCalc"));
    EXPECT_TRUE(LoadField(patients, u"Title"_s).properties ==
                (FieldProperties{.caption = u"Имя"_s, .unique = Uniqueness::Index}));

    // Renaming a calculated field must not disturb its formula, which by now refers to Title. Анна
    // has 4 letters, and the formula is found under the new name.
    Change(u"qdfMain"_s, u"NameCalc"_s, [](FieldDesign& f) { f.name = u"SizeCalc"_s; });
    EXPECT_EQ(Value(u"SELECT SizeCalc FROM qdfMain"_s).toInt(), 4);
    EXPECT_EQ(Stored(u"qdfMain.SizeCalc.Formula"_s), u"LEN([Title])");
}

TEST_F(Design, ANewCaptionChangesColumnsButNoOtherWords) {
    db.StoreFieldCaption(visits, u"Price"_s, u"Сумма"_s);
    // Here columns are named by caption. The first Сумма is the column and changes; the second is
    // the kind of total and stays. The colour rule likewise keeps the value it compares with, and
    // tblMain has no part in this change.
    Set(u"tblVisits.Totals"_s, u"Сумма|Сумма"_s);
    Set(u"tblVisits.ColorizeRools"_s, u"ForeColor|255|Сумма|=|Сумма"_s);
    Set(u"tblMain.Totals"_s, u"Сумма|Сумма"_s);
    // The report names its table in brackets behind a caption, and that decides whose captions its
    // columns bear.
    const QString report =
        u"<R>\r\n<cboView>Визиты (tblVisits)</cboView>\r\n"
        u"<lstFields>ID|0;%1|1</lstFields>\r\n<cboSort>%1</cboSort>\r\n</R>"_s;
    Set(u"Report2"_s, report.arg(u"Сумма"_s));
    Change(visits, u"Price"_s, [](FieldDesign& f) { f.properties.caption = u"Итого"_s; });
    EXPECT_EQ(Stored(u"tblVisits.Totals"_s), u"Итого|Сумма");
    EXPECT_EQ(Stored(u"tblVisits.ColorizeRools"_s), u"ForeColor|255|Итого|=|Сумма");
    EXPECT_EQ(Stored(u"tblMain.Totals"_s), u"Сумма|Сумма");
    EXPECT_EQ(Stored(u"Report2"_s), report.arg(u"Итого"_s));
}

TEST_F(Design, AReportOnAJoinFollowsTheCaptionsOfAllItsTables) {
    db.StoreFieldCaption(patients, u"City"_s, u"Город"_s);
    // From here on Имя is the caption of two fields, the note of a visit and the name of a
    // patient.
    db.StoreFieldCaption(visits, u"Notes"_s, u"Имя"_s);
    const QString report =
        u"<R>\r\n<txtSql>SELECT %1 FROM tblVisits v LEFT JOIN tblMain p ON v.MainID = p.ID"
        u"</txtSql>\r\n<cboGroup>%2</cboGroup>\r\n<lstFields>ID|0;%2|1</lstFields>\r\n</R>"_s;
    const QString columns = u"v.Notes, p.Name, p.City"_s;
    Set(u"Report1"_s, report.arg(columns, u"Город"_s));
    Set(u"Report2"_s, report.arg(u"*"_s, u"Город"_s));
    // The query selects both fields captioned Имя, and the note comes first, so the caption is
    // taken as the visit's and stays. Report4 doesn't select the note, so there the same word
    // means the patient and becomes Пациент.
    Set(u"Report3"_s, report.arg(columns, u"Имя"_s));
    Set(u"Report4"_s, report.arg(u"v.Price, p.Name"_s, u"Имя"_s));
    Change(patients, u"City"_s, [](FieldDesign& f) { f.properties.caption = u"Место"_s; });
    Change(patients, u"Name"_s, [](FieldDesign& f) { f.properties.caption = u"Пациент"_s; });
    EXPECT_EQ(Stored(u"Report1"_s), report.arg(columns, u"Место"_s));
    EXPECT_EQ(Stored(u"Report2"_s), report.arg(u"*"_s, u"Место"_s));
    EXPECT_EQ(Stored(u"Report3"_s), report.arg(columns, u"Имя"_s)) << "that of the visit";
    EXPECT_EQ(Stored(u"Report4"_s), report.arg(u"v.Price, p.Name"_s, u"Пациент"_s));
}

TEST_F(Design, AnotherTypeNamesTheFormulasThatUseTheField) {
    // The field is reached in two steps: NameCalc uses Name, and TwiceCalc uses NameCalc. CityCalc
    // doesn't depend on it and must not be named. The changed design is only reviewed, never
    // saved.
    ReplaceView(u"qdfTop"_s,
                u"SELECT ID, Born AS Day, (NameCalc * 2) AS TwiceCalc, "
                u"(LEN(City)) AS CityCalc FROM qdfMain"_s);
    FieldDesign field = LoadField(u"qdfMain"_s, u"Name"_s);
    field.type = u"Числовой"_s;
    const DesignFindings findings = ReviewField(field);
    ASSERT_EQ(findings.size(), 1);
    EXPECT_TRUE(findings[0].text.contains(u"проверить: qdfMain.NameCalc, qdfTop.TwiceCalc."))
        << findings[0].text.toStdString();
}

TEST_F(Design, BadInputIsRefusedWithItsReasonAndLeavesNoTrace) {
    using Edit = std::function<void(FieldDesign&)>;
    const auto name = [](const QString& text) -> Edit {
        return [=](FieldDesign& f) { f.name = text; };
    };
    const auto formula = [](const QString& text) -> Edit {
        return [=](FieldDesign& f) { f.properties.formula = text; };
    };
    // Each reason is a part of the expected message, enough to tell that the right check refused.
    // The formula 1) AS A, (2 has as many opening as closing brackets, yet inside the view it
    // would end its own expression and add a second column. The unique City is refused with both
    // records that share Ржев.
    const struct {
        QString field;
        Edit edit;
        QString reason;
    } cases[] = {
        {u"City"_s, name(u"Select"_s), u"зарезервированное"_s},
        {u"City"_s, name(u"Город"_s), u"АНГЛИЙСКОМ"_s},
        {u"City"_s, name(u"A]b"_s), u"недопустимые символы"_s},
        {u"City"_s, name(u"NameCalc"_s), u"NameCalc"_s},
        {u"ID"_s, name(u"Code"_s), u"ключевого"_s},
        {u"City"_s, [](FieldDesign& f) { f.properties.caption = u"Имя"_s; }, u"уже присутствует"_s},
        {u"NameCalc"_s, formula(u"Name +"_s), u"ОШИБКА В ФОРМУЛЕ"_s},
        {u"NameCalc"_s, formula(u"NameCalc + 1"_s), u"само поле"_s},
        {u"NameCalc"_s, formula(u"1) AS A, (2"_s), u"скобки"_s},
        {u"City"_s,
         [](FieldDesign& f) {
             // The name, the caption and the type change together. Ржев can't become a number, so
             // the message names the record, and the new name and caption must be undone along
             // with the type.
             f.name = u"Town"_s;
             f.properties.caption = u"Город"_s;
             f.type = u"Числовой"_s;
         },
         u"ID=1"_s},
        {u"City"_s, [](FieldDesign& f) { f.type = u"Картинка"_s; }, u"поле-картинку"_s},
        {u"City"_s, [](FieldDesign& f) { f.properties.unique = Uniqueness::Index; },
         u"Ржев (ID=1)\nРжев (ID=2)"_s},
    };
    for (const auto& each : cases) {
        const QString refusal = Refusal([&] { Change(u"qdfMain"_s, each.field, each.edit); });
        EXPECT_TRUE(refusal.contains(each.reason)) << refusal.toStdString();
    }
}

TEST_F(Design, RoundingIsAnnouncedAlsoWhenTheFieldIsRenamedWithIt) {
    // The prices are still stored under the old name while the design already says Cost, so the
    // review has to look for them there. The second finding is a question, as the user may accept
    // the rounding.
    FieldDesign field = LoadField(visits, u"Price"_s);
    field.name = u"Cost"_s;
    field.type = u"Числовой"_s;
    const DesignFindings findings = ReviewField(field);
    ASSERT_EQ(findings.size(), 2);
    EXPECT_TRUE(findings[1].isQuestion && findings[1].text.contains(u"округлены"));
}

TEST_F(Design, OnlyAnAdministratorWhoIsAloneChangesTheStructure) {
    // Each of these would succeed for an administrator working alone. They are stored as functions
    // so that they can be tried against one obstacle after another.
    const std::function<void()> changes[] = {
        [&] { SaveField(ProposeField(patients)); },
        [&] { DeleteField(patients, u"City"_s); },
        [&] { CreateTable(ProposeTable()); },
    };
    for (const auto& change : changes) {
        db.SetUser({.id = 4, .role = CDb::userRole.toString()});
        EXPECT_TRUE(Refusal(change).contains(u"администратор"));
        // Each obstacle is cleared before the next one is set up: first the user's role, then the
        // row that can't be saved, then the second connection. Otherwise the message might come
        // from the one before.
        db.SetNoUser();
        host.rowIsRefused = true;
        EXPECT_TRUE(Refusal(change).contains(u"сохраните"));
        host.rowIsRefused = false;
        // Another connection to the same file prevents exclusive access, and the message has to
        // name its user. The connection ends with this round of the loop, so the next change
        // starts without it.
        Connection other;
        other.Open(path);
        other.Users().SetUser(u"Пётр"_s);
        EXPECT_TRUE(Refusal(change).contains(u"монопольный"));
        EXPECT_TRUE(Refusal(change).contains(u"Пётр на этом компьютере"));
    }
}

TEST_F(Design, UniquenessComesAndGoesWithoutThePlainIndex) {
    // A plain index on the field exists beforehand. Uniqueness needs an index of its own, and
    // giving it up may take away that one only, so the plain index is still the last in the list.
    Run(u"CREATE INDEX Name ON tblMain (Name)"_s);
    Change(patients, u"Name"_s, [](FieldDesign& f) { f.properties.unique = Uniqueness::Index; });
    EXPECT_TRUE(HasUniqueIndex(patients, u"Name"_s));
    Change(patients, u"Name"_s, [](FieldDesign& f) { f.properties.unique = Uniqueness::None; });
    EXPECT_FALSE(HasUniqueIndex(patients, u"Name"_s));
    EXPECT_EQ(db.Cat().Indexes(patients).back().name, u"Name");
    // An index over two columns outlives the deletion of one: it is left with City alone. The view
    // loses NameCalc together with Name, from which it was calculated.
    Run(u"CREATE INDEX Name_City ON tblMain (Name, City)"_s);
    DeleteField(patients, u"Name"_s);
    EXPECT_EQ(db.Cat().Indexes(patients).back().columns, QStringList(u"City"_s));
    EXPECT_EQ(GetTableFieldNames(u"qdfMain"_s).join(u' '), u"ID Born City Paid");
}

TEST_F(Design, ADeletedFieldLeavesViewsAndRulesOrIsNamedAsNeeded) {
    // BothCalc joins City and Name, so it can live on without Name: the view and the stored
    // formula are both cut down to City. TOP and ORDER BY have to survive that.
    ReplaceView(u"qdfTop"_s,
                u"SELECT TOP 1 ID, Name, (City & Name) AS BothCalc FROM qdfMain "
                u"ORDER BY ID DESC"_s);
    // This view uses the field in its condition. Leaving the condition out would change which rows
    // it shows, so the deletion is refused and names the view; it is dropped below to let the
    // deletion go ahead.
    ReplaceView(u"qdfNamed"_s, u"SELECT ID FROM qdfMain WHERE Name > ''"_s);
    Set(u"qdfTop.BothCalc.Formula"_s, u"City & Name"_s);
    Set(u"qdfMain.NameCalc.Formula"_s, u"LEN([Name])"_s);
    Set(u"qdfMain.Totals"_s, u"Имя|Количество\rNameCalc|Сумма\rCity|Количество"_s);
    Set(u"2.qdfMain.GridSort"_s, u"Name, City"_s);
    Set(u"tblMain.ColorizeRools"_s, u"ForeColor|255|Имя|=|x"_s);
    Set(u"3.RecordsPermissions"_s, u"tblMain|Name|=|x|NO"_s);
    Set(u"tblVisits.Triggers"_s, TriggersToText({{.sql = u"UPDATE tblMain SET Name = ''"_s}}));
    const auto deleteName = [&] { DeleteField(patients, u"Name"_s); };
    EXPECT_TRUE(Refusal(deleteName).contains(u"qdfNamed"));
    Run(u"DROP VIEW qdfNamed"_s);

    // Asked before the deletion, as afterwards there is nothing left to find. NameCalc is listed
    // because it will be lost, while BothCalc is not, since it will only be shortened.
    const FieldDependents dependents = FindFieldDependents(patients, u"Name"_s);
    EXPECT_EQ(dependents.views, QStringList({u"qdfMain"_s, u"qdfTop"_s}));
    EXPECT_EQ(dependents.fields, QStringList(u"qdfMain.NameCalc"_s));
    EXPECT_EQ(dependents.settings.size(), 2) << dependents.settings.join(u';').toStdString();

    deleteName();
    EXPECT_EQ(Text(u"qdfTop"_s),
              u"SELECT TOP 1 ID, (City) AS BothCalc FROM qdfMain ORDER BY ID DESC");
    EXPECT_EQ(Stored(u"qdfTop.BothCalc.Formula"_s), u"City");
    // Of the three totals two go: the one under the caption Имя and the one of NameCalc, which is
    // deleted along with the field.
    EXPECT_EQ(Stored(u"qdfMain.Totals"_s), u"City|Количество");
    EXPECT_EQ(Stored(u"2.qdfMain.GridSort"_s), u"City");
    // The rule on permissions still names the deleted field: it is kept as it was, unlike the
    // colour rule below, which goes.
    EXPECT_EQ(Stored(u"3.RecordsPermissions"_s), u"tblMain|Name|=|x|NO");
    for (const QString& gone : {u"qdfMain.NameCalc.Formula"_s, u"tblMain.ColorizeRools"_s,
                                u"tblMain.Name.Caption"_s, u"qdfMain.Name.Caption"_s})
        EXPECT_EQ(Stored(gone), u"") << gone.toStdString();
}

TEST_F(Design, ANewTableOrViewIsMadeWholeOrNotAtAll) {
    // The proposal can be saved as it is. Once that is done, the next proposal must avoid its
    // caption and gets the number 2.
    CreateTable(ProposeTable());
    EXPECT_EQ(CaptionOf(u"tblNewTable"_s, u"SomeName"_s), u"Наименование");
    EXPECT_EQ(ProposeTable().caption, u"Новая таблица 2");
    // The space behind the name is dropped: the caption is found under qdfTowns.
    CreateTable({u"qdfTowns "_s, u"Города"_s, true, {}, u"SELECT City FROM tblMain"_s});
    EXPECT_EQ(db.GetTableCaption(u"qdfTowns"_s), u"Города");

    const QString caption = u"Книги"_s;
    const TableDesign::Field title{u"Title"_s, u"Название"_s, u"Текстовый"_s};
    // tblMAIN differs from an existing table in case only, which is not enough. The other names
    // break the rules on letters and underscores. A table needs at least one field, no field
    // twice, and Pic in the name of a picture field.
    const std::pair<TableDesign, QString> refused[] = {
        {{u"tblMAIN"_s, caption, false, {title}}, u"уже существует"_s},
        {{u"tblA]b"_s, caption, false, {title}}, u"латинские"_s},
        {{u"tblПрививки"_s, caption, false, {title}}, u"латинские"_s},
        {{u"tblA_b"_s, caption, false, {title}}, u"подчеркивания"_s},
        {{u"tblBooks"_s, caption}, u"как минимум"_s},
        {{u"tblBooks"_s, caption, false, {title, title}}, u"Title"_s},
        {{u"tblBooks"_s, caption, false, {{u"Photo"_s, u"Фото"_s, u"Картинка"_s}}}, u"'Pic'"_s},
        {{u"qdfBooks"_s, caption, true, {}, u"DELETE FROM tblMain"_s}, u"Не удалось"_s},
    };
    for (const auto& each : refused) {
        const QString refusal = Refusal([&] { CreateTable(each.first); });
        EXPECT_TRUE(refusal.contains(each.second)) << refusal.toStdString();
    }
    // The statement given for qdfBooks deletes the patients if it is ever run, so besides the
    // refusal both records must still be there.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblMain"_s).toInt(), 2);
}
