/*
 * Checks how named settings are written, looked up and forgotten through CDb, with rows kept in
 * tblSettings. A lookup can fall back from a user's own name to user 2's, from a view to its
 * paired table, and finally to a default, while a write may leave no row when the value equals its
 * default. A second CDb on the same file stands for another running program, so several tests
 * compare what one connection remembers with what the file holds. The last tests cover refused,
 * locked and rolled back writes, after which no unsaved value may be read.
 */
#include "db/currenterror.h"
#include "db/practice.h"
#include "db/settings/tablesettings.h"

using namespace Qt::StringLiterals;

namespace {

/// A second program on the same file.
struct Settings : Practice {
    // Both connections must have the same file open, or nothing written through db could reach
    // other.
    Settings() { other.Con().Open(path); }

    CDb other;
};

}  // namespace

TEST_F(Settings, TwoProgramsSeeEachOthersAndUsersOwnOnesAfterAReload) {
    EXPECT_TRUE(db.UpdateDbSetting(u"tblMain.Totals"_s, u"Ржев"_s));
    EXPECT_EQ(other.GetDbSetting(u"tblMain.Totals"_s), u"Ржев");
    // Both add the same new name, in another letter case.
    EXPECT_EQ(other.GetDbSetting(u"Новая"_s), QString());
    EXPECT_TRUE(db.UpdateDbSetting(u"Новая"_s, u"1"_s));
    // other has just read this name as missing, so its memory says that a new row is needed. The
    // write must still find the row that db added, whatever the letter case: the count below stays
    // at 2, Totals and this one.
    EXPECT_TRUE(other.UpdateDbSetting(u"НОВАЯ"_s, u"2"_s));
    EXPECT_EQ(db.GetDbSetting(u"Новая"_s), u"2");
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings"_s), 2);
    // What this one wrote last counts, whatever it believes to be there.
    EXPECT_TRUE(db.UpdateDbSetting(u"Новая"_s, u"1"_s));
    EXPECT_EQ(other.GetDbSetting(u"Новая"_s), u"1");

    // From here other has its settings loaded, so a user's own row that db writes afterwards stays
    // unseen until RefreshDictionary. That is why the caller's default comes back first and the
    // stored text only after the reload.
    other.Settings();
    EXPECT_TRUE(db.UpdateDbSetting(u"5.VisibleTabs"_s, u"a"_s));
    EXPECT_EQ(other.GetDbSetting(u"5.VisibleTabs"_s, {.defaultValue = u"все"_s}), u"все");
    other.RefreshDictionary();
    EXPECT_EQ(other.GetDbSetting(u"5.VisibleTabs"_s), u"a");
}

TEST_F(Settings, FallBackToAdministratorAndPair) {
    db.StoreSetting(u"2.tblMain.GridColWidth"_s, u"ширина"_s);
    db.StoreSetting(u"2.tblMain.SubTables"_s, u"визиты"_s);
    db.StoreSetting(u"tblMain.Totals"_s, u"итоги"_s);
    db.StoreSetting(u"7.tblMain.ToolbarFullString"_s, u"кнопки"_s);
    const struct {
        const char* what;
        QString name;
        SettingOptions options;
        QString value;
    } cases[] = {
        {"a layout always", u"7.tblMain.GridColWidth"_s, {}, u"ширина"_s},
        {"other settings only when asked", u"7.tblMain.SubTables"_s, {}, {}},
        {"when asked", u"7.tblMain.SubTables"_s, {.tryAdmin = true}, u"визиты"_s},
        {"a user with a random key", u"1234567890.tblMain.GridColWidth"_s, {}, u"ширина"_s},
        {"a view has its table's", u"qdfMain.Totals"_s, {}, u"итоги"_s},
        {"a user's of the pair when asked",
         u"7.qdfMain.ToolbarFullString"_s,
         {.tryPairTable = true},
         u"кнопки"_s},
        {"not unasked", u"7.qdfMain.ToolbarFullString"_s, {.defaultValue = u"-"_s}, u"-"_s},
        {"no name", {}, {.defaultValue = u"-"_s}, u"-"_s},
    };
    // The answers may not depend on host.starting, so the eight cases run once with it off and
    // once with it on. User 7 has no GridColWidth and gets the row of user 2, but SubTables comes
    // from user 2 only with tryAdmin.
    for (const bool starting : {false, true}) {
        host.starting = starting;
        for (const auto& each : cases)
            EXPECT_EQ(db.GetDbSetting(each.name, each.options), each.value) << each.what;
    }
}

TEST_F(Settings, WhatIsSwitchedOffStaysOff) {
    const auto isShown = [&](const QString& name) {
        return db.GetDbSetting(name, {.defaultValue = u"0"_s});
    };
    db.StoreSetting(u"2.qdfMain.TreeVisible"_s, u"1"_s, u"0"_s);
    EXPECT_EQ(isShown(u"7.qdfMain.TreeVisible"_s), u"1");
    // The value equals its default, yet it has to be kept as a row. Dropping it would let the
    // lookup for user 7 fall through to the 1 of user 2, and the tree would be shown again.
    EXPECT_TRUE(db.UpdateDbSetting(u"7.qdfMain.TreeVisible"_s, u"0"_s, u"0"_s));
    db.StoreSetting(u"qdfMain.HeadLines"_s, u"3"_s, u"1"_s);
    db.StoreSetting(u"tblMain.HeadLines"_s, u"2"_s, u"1"_s);
    // Going back to the default must clear the rows of both names. If only the view's 3 went, the
    // 2 under tblMain would take over through the pair.
    EXPECT_TRUE(db.UpdateDbSetting(u"qdfMain.HeadLines"_s, u"1"_s, u"1"_s));
    db.StoreSetting(u"7.Other"_s, u"1"_s, u"0"_s);
    EXPECT_TRUE(db.UpdateDbSetting(u"7.Other"_s, u"0"_s, u"0"_s));

    // After reopening, the answers have to come from the rows in the file and not from what the
    // earlier writes left in memory.
    db.Con().Close();
    db.Con().Open(path);
    EXPECT_EQ(isShown(u"7.qdfMain.TreeVisible"_s), u"0");
    EXPECT_EQ(isShown(u"tblMain.HeadLines"_s), u"0");
    EXPECT_EQ(Stored(u"7.Other"_s), QString()) << "a default is not stored";
    // The two rows left are TreeVisible of user 2 and of user 7.
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings"_s), 2);
}

TEST_F(Settings, AMissingRowIsTheCataloguesDefault) {
    const QString name = u"5.AutoRefresh"_s;
    EXPECT_EQ(db.GetDbSetting(name), u"1");
    // A default given by the caller goes before the catalogue's 1.
    EXPECT_EQ(db.GetDbSetting(name, {.defaultValue = u"2"_s}), u"2");
    db.StoreSetting(name, u"0"_s);
    EXPECT_EQ(Stored(name), u"0");
    // Writing the catalogue's default removes the row that held 0, so the name reads as 1 again
    // without being stored.
    db.StoreSetting(name, u"1"_s);
    EXPECT_EQ(Stored(name), QString());

    EXPECT_EQ(TableSettings(u"tblMain"_s).Number(u"HeadLines"_s), 1);
    EXPECT_FALSE(TableSettings(u"tblMain"_s).EditsInForm());
    db.StoreSetting(u"EditInForm"_s, u"1"_s);
    EXPECT_TRUE(TableSettings(u"tblMain"_s).EditsInForm()) << "as all tables";
    // The answer is stored under tblMain and asked for through qdfMain: the pair's 0 must win over
    // the 1 that stands for all tables.
    db.StoreOwnSetting(u"tblMain.EditInForm"_s, u"0"_s);
    EXPECT_FALSE(TableSettings(u"qdfMain"_s).EditsInForm()) << "its own answer first";
}

TEST_F(Settings, GuestsWriteTheirOwnOnly) {
    db.SetUser({.id = 1, .name = u"Гость"_s, .role = u"Гость"_s});
    EXPECT_TRUE(db.UpdateDbSetting(u"1.tblMain.GridColWidth"_s, u"5"_s));
    // The name 12.A also begins with the guest's digit 1, so the user number has to be compared
    // whole, up to the dot. A refused update returns false without leaving an error, while
    // StoreSetting throws.
    for (const QString& name :
         {u"2.tblMain.GridColWidth"_s, u"12.A"_s, u"tblMain.Totals"_s, u"Constants"_s})
        EXPECT_FALSE(db.UpdateDbSetting(name, u"5"_s)) << name.toStdString();
    EXPECT_FALSE(CurrentError::Last());
    EXPECT_THROW(db.StoreSetting(u"tblMain.Totals"_s, u"5"_s), DbError);
    host.starting = true;
    EXPECT_EQ(db.GetOwnSetting(u"Concurrent"_s), QString());
    other.StoreOwnSetting(u"Concurrent"_s, u"2"_s);
    EXPECT_EQ(db.GetOwnSetting(u"Concurrent"_s), u"2") << "read from the file at all times";
    // The guest may write this shared name through StoreOwnSetting. It changes the row that other
    // made, so the count is still 2 together with the guest's column widths.
    db.StoreOwnSetting(u"Concurrent"_s, u"2 1"_s);
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings"_s), 2);
}

TEST_F(Settings, TextsOfUsersNeverChangeTheStatement) {
    const QString name = u"tblMain.O'Neil %1 %2' OR '1'='1"_s;
    const QString value = u"x'); DROP TABLE tblMain; -- %1 [_] \"Ржев\"\r\n|~"_s;
    // This row is the witness: if the quote in the name ended the SQL literal, the OR condition
    // would match every row and the delete would take A away as well.
    EXPECT_TRUE(db.UpdateDbSetting(u"A"_s, u"1"_s));
    EXPECT_TRUE(db.UpdateDbSetting(name, value));
    EXPECT_EQ(db.GetDbSetting(name), value);
    EXPECT_TRUE(db.DeleteDbSetting(name));
    EXPECT_EQ(db.GetDbSetting(name), QString());
    EXPECT_EQ(db.GetDbSetting(u"A"_s), u"1");
}

TEST_F(Settings, AFailedWriteIsToldAndNotBelieved) {
    // Without a wait the lock is reported at once instead of after the busy timeout.
    sqlite3_busy_timeout(db.Con().File().Handle(), 0);
    {
        // The transaction writes nothing itself, so it must take the write lock as soon as it
        // begins for the update to fail as Locked.
        Transaction busy(other.Con());
        EXPECT_FALSE(db.UpdateDbSetting(u"5.VisibleTabs"_s, u"a"_s));
        EXPECT_EQ(CurrentError::Last().kind, DbError::Kind::Locked);
    }
    EXPECT_EQ(db.GetDbSetting(u"5.VisibleTabs"_s), QString());
    {
        // Nobody commits, so leaving the block rolls the row back. The value is readable inside,
        // and memory has to forget it together with the file.
        Transaction undone(db.Con());
        EXPECT_TRUE(db.UpdateDbSetting(u"5.VisibleTabs"_s, u"a"_s));
        EXPECT_EQ(db.GetDbSetting(u"5.VisibleTabs"_s), u"a");
    }
    EXPECT_EQ(db.GetDbSetting(u"5.VisibleTabs"_s), QString());

    db.Con().Close();
    EXPECT_FALSE(db.UpdateDbSetting(u"A"_s, u"1"_s));
    EXPECT_EQ(db.GetDbSetting(u"A"_s, {.defaultValue = u"x"_s}), u"x");
}
