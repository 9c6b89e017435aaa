/*
 * Checks searching for a setting by its value and copying the settings of one table to another. A
 * search turns a caption back into the table or field it belongs to and, on the way, deletes
 * caption rows whose owner no longer exists. Names lists what is left, so each test can show both
 * the answer and what was cleared or spared.
 */
#include "db/practice.h"

using namespace Qt::StringLiterals;

namespace {

struct SettingSearchTest : Practice {
    void Store(const QStringList& names, const QString& value) {
        for (const QString& name : names)
            db.StoreOwnSetting(name, value);
    }
    QStringList Names() {
        QStringList names;
        // Reload first, so that the list shows the rows in the file and not remembered ones. The
        // plain sort puts digits before letters and capitals before small letters.
        db.RefreshDictionary();
        for (const auto& setting : db.Settings())
            names += setting.key;
        names.sort();
        return names;
    }
};

}  // namespace

TEST_F(SettingSearchTest, FindsTheTableOfACaptionAndClearsOnlyWhatIsGone) {
    const CDb::SettingSearch tables = {
        .like = u"%.Caption"_s, .notLike = u"%.%.Caption"_s, .tableExpected = true};
    db.Con().Execute(u"CREATE TABLE tblMain_Visits (MainID INTEGER)"_s);
    // A link table, another letter case and a table that is gone.
    Store({u"tblMain_Visits.Caption"_s, u"TBLVISITS.Caption"_s, u"tblGone.Caption"_s}, u"Визиты"_s);
    EXPECT_EQ(db.GetSettingNameByValue(u"визиты"_s, tables), u"tblMain_Visits");
    // Only the row of tblGone is cleared. TBLVISITS differs from an existing table by letter case
    // alone and must stay.
    EXPECT_EQ(Names(), QStringList({u"TBLVISITS.Caption"_s, u"tblMain_Visits.Caption"_s}));

    Store({u"tblMain.Caption"_s}, u"Пациенты"_s);
    EXPECT_EQ(db.GetSettingNameByValue(u"Пациенты"_s, tables), u"qdfMain.Caption");
    // The caption was stored under tblMain, but its row is now found under the paired view.
    EXPECT_EQ(Stored(u"qdfMain.Caption"_s), u"Пациенты");
    EXPECT_EQ(db.GetSettingNameByValue(u"Пациенты' OR ''='"_s, tables), QString());
}

TEST_F(SettingSearchTest, FindsTheFieldOfACaption) {
    Store({u"tblMain.Absent.Caption"_s, u"tblMain.City.Caption"_s}, u"Город"_s);
    EXPECT_EQ(db.GetSettingNameByValue(u"Город"_s, {.like = u"tblMain.%.Caption"_s}), u"City");
    // tblMain has no field Absent, so its caption row is deleted during the search and cannot hide
    // City, which has the same caption.
    EXPECT_EQ(Names(), QStringList({u"tblMain.City.Caption"_s}));

    // A view that misses a column knows nothing of the others.
    db.Con().Execute(u"CREATE VIEW qdfVisits AS SELECT ID, Notes, Price FROM tblVisits"_s);
    // The view still names Price, so its columns can no longer be read. An unreadable view must
    // not count as one without fields: both of its captions stay, which makes three rows with the
    // one of City.
    db.Con().Execute(u"ALTER TABLE tblVisits DROP COLUMN Price"_s);
    Store({u"qdfVisits.Notes.Caption"_s, u"qdfVisits.Price.Caption"_s}, u"Текст"_s);
    EXPECT_EQ(db.GetSettingNameByValue(u"Текст"_s, {.like = u"qdfVisits.%.Caption"_s}), QString());
    EXPECT_EQ(Names().size(), 3);
}

TEST_F(SettingSearchTest, CopiesTheSettingsOfATableAndOfNoOther) {
    db.SetUser({.id = 5, .role = CDb::administratorRole.toString()});
    // An underscore stands for any single character in a LIKE pattern, so tblAxB and qdfAxB would
    // be caught by a careless match on tblA_B and qdfA_B.
    Store({u"tblA_B.SubTables"_s, u"tblA_B.City.Caption"_s, u"5.tblA_B.GridColWidth"_s,
           u"6.tblA_B.GridColWidth"_s, u"tblAxB.Totals"_s, u"qdfA_B.Old"_s, u"qdfAxB.Old"_s,
           u"5.qdfA_B.GridColWidth"_s},
          u"O'Neil"_s);
    // The target's shared Old row goes, as the source has none. Shared rows and those of the
    // current user 5 are copied, while the row of user 6 gets no counterpart.
    EXPECT_TRUE(db.CopyTableDbSettings(u"tblA_B"_s, u"qdfA_B"_s));
    EXPECT_EQ(Names(),
              QStringList({u"5.qdfA_B.GridColWidth"_s, u"5.tblA_B.GridColWidth"_s,
                           u"6.tblA_B.GridColWidth"_s, u"qdfA_B.City.Caption"_s,
                           u"qdfA_B.SubTables"_s, u"qdfAxB.Old"_s, u"tblA_B.City.Caption"_s,
                           u"tblA_B.SubTables"_s, u"tblAxB.Totals"_s}));
    EXPECT_EQ(db.GetDbSetting(u"qdfA_B.SubTables"_s), u"O'Neil");
}
