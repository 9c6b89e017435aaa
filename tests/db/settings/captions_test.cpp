/*
 * Checks how captions of tables and fields are stored, looked up in both directions and replaced
 * in other settings. A table tbl... and the view qdf... of the same name act as a pair: a caption
 * given to one is found through the other. The tests store captions through the database object
 * and then read them by name, by caption or straight from the settings.
 */
#include "db/practice.h"

using namespace Qt::StringLiterals;

namespace {

struct Captions : Practice {};

}  // namespace

TEST_F(Captions, OfTablesAreFoundBothWays) {
    EXPECT_EQ(db.GetTableCaption(u"tblMain"_s), QString());
    EXPECT_EQ(db.GetTableCaption(u"tblMain"_s, true), u"tblMain");
    // The caption is given for the table but stored under the view of the pair, with outer spaces
    // and line breaks trimmed.
    EXPECT_TRUE(db.UpdateTableCaption(u"tblMain"_s, u" Пациенты \r\n"_s, true));
    EXPECT_EQ(Stored(u"qdfMain.Caption"_s), u"Пациенты");
    // A caption leads to the view by default and to the table with the flag set. A text that is
    // already a table name is returned as it is.
    EXPECT_EQ(db.GetTableByCaption(u"Пациенты"_s), u"qdfMain");
    EXPECT_EQ(db.GetTableByCaption(u"Пациенты"_s, true), u"tblMain");
    EXPECT_EQ(db.GetTableByCaption(u"tblVisits"_s), u"tblVisits");
    EXPECT_EQ(db.GetTableByCaption(u"Нет такой"_s), QString());

    EXPECT_EQ(db.RecognizeDbTableAndCaption(u"Пациенты"_s).table, u"qdfMain");
    // An empty text still gives a caption, here that of the practice's main table. The name of a
    // field gives no table.
    EXPECT_EQ(db.RecognizeDbTableAndCaption({}).caption, u"Пациенты");
    EXPECT_EQ(db.RecognizeDbTableAndCaption(u"tblVisits"_s).caption, u"tblVisits");
    EXPECT_EQ(db.RecognizeDbTableAndCaption(u"Notes"_s).table, QString());

    // A caption of blanks deletes the setting instead of storing an empty one, so no row is left.
    EXPECT_TRUE(db.UpdateTableCaption(u"tblMain"_s, u"  "_s, true));
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings"_s), 0);
}

TEST_F(Captions, OfFieldsFallBackToThePairAndTheFieldBehindACalculatedOne) {
    const CaptionOptions anything = {.returnFieldIfNotFound = true, .tryPairTable = true};
    EXPECT_EQ(db.GetFieldCaption(u"qdfMain"_s, u"NameCalc"_s, anything), u"NameCalc");
    // Once Name has a caption, the view shows it for its own Name and for NameCalc, which until
    // now answered with its field name. Gone is no field of the view and yields nothing, even
    // though the options ask for the name as a fallback.
    EXPECT_TRUE(db.UpdateFieldCaption(u"tblMain"_s, u"Name"_s, u"Фамилия"_s));
    EXPECT_EQ(db.GetFieldCaption(u"qdfMain"_s, u"Name"_s, anything), u"Фамилия");
    EXPECT_EQ(db.GetFieldCaption(u"qdfMain"_s, u"NameCalc"_s, anything), u"Фамилия");
    EXPECT_EQ(db.GetFieldCaption(u"qdfMain"_s, u"Gone"_s, anything), QString());

    // Brackets around the view name and the case of the caption, Cyrillic included, make no
    // difference.
    EXPECT_EQ(db.GetFieldByCaption(u"[qdfMain]"_s, u"фамилия"_s), u"Name");
    // A view on a view shows the captions of that one, and a filter names them.
    db.Con().Execute(u"CREATE VIEW qdfBorn AS SELECT * FROM qdfMain"_s);
    EXPECT_TRUE(db.UpdateFieldCaption(u"qdfMain"_s, u"Born"_s, u"Родился"_s));
    EXPECT_EQ(db.GetFieldCaption(u"qdfBorn"_s, u"Born"_s, anything), u"Родился");
    EXPECT_EQ(db.GetFieldByCaption(u"qdfBorn"_s, u"Родился"_s), u"Born");
    EXPECT_EQ(db.GetFieldByCaption(u"tblVisits"_s, u"Фамилия"_s), QString());
    // With the flag set, a caption that isn't found comes back unchanged instead of empty.
    EXPECT_EQ(db.GetFieldByCaption(u"tblVisits"_s, u"Фамилия"_s, true), u"Фамилия");
    EXPECT_EQ(db.GetFieldByCaptionOrField(u"qdfMain"_s, u"City"_s), u"City");
    EXPECT_EQ(db.GetFieldByCaptionOrField(u"qdfMain"_s, u"Фамилия"_s), u"Name");
}

TEST_F(Captions, ANewOneGoesIntoTheSettingsThatQuoteTheOldOne) {
    // A setting that must stay alone has the same text before and after. That holds for
    // tblMainOld, which merely begins like tblMain, and for the caption of another view. In
    // Report1 the quoted name and the separate word change, but not the word that only ends in it.
    // Report2 has no quoted name and stays.
    const struct {
        QString name;
        QString before;
        QString after;
    } settings[] = {
        {u"tblMain.Caption"_s, u"Клиенты"_s, u"Пациенты"_s},
        {u"qdfMain.Caption"_s, u"Клиенты"_s, u"Пациенты"_s},
        {u"5.VisibleTab"_s, u"Клиенты"_s, u"Пациенты"_s},
        {u"5.qdfMain.Title"_s, u"Клиенты"_s, u"Пациенты"_s},
        {u"tblMainOld.Caption"_s, u"Клиенты"_s, u"Клиенты"_s},
        {u"qdfOther.Caption"_s, u"Клиенты"_s, u"Клиенты"_s},
        {u"Report1"_s, u"\"Клиенты\" и Клиенты, не ВипКлиенты"_s,
         u"\"Пациенты\" и Пациенты, не ВипКлиенты"_s},
        {u"Report2"_s, u"Наши Клиенты"_s, u"Наши Клиенты"_s},
    };
    for (const auto& setting : settings)
        db.StoreOwnSetting(setting.name, setting.before);
    EXPECT_TRUE(db.ChangeTableCaption(u"tblMain"_s, u"Клиенты"_s, u"Пациенты"_s));
    for (const auto& setting : settings)
        EXPECT_EQ(Stored(setting.name), setting.after) << setting.name.toStdString();
    // The tabs are refreshed once for the whole change, not once per setting.
    EXPECT_EQ(host.refreshedTabs, 1);

    // This table has no caption yet, so its own name serves as the old one.
    EXPECT_TRUE(db.ChangeTableCaption(u"tblVisits"_s, u"tblVisits"_s, u"Визиты"_s));
    EXPECT_EQ(db.GetTableCaption(u"tblVisits"_s), u"Визиты");
}
