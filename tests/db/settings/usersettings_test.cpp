/*
 * Checks settings with rules of their own: sub-table lists, status bar panels, link buttons and
 * constants. Each has its own text format and fallback, for example from a user's list to the
 * shared one. The tests write through the special methods or as plain settings and then compare
 * both the stored text and the value read back.
 */
#include "db/practice.h"
#include "util/values/clock.h"

using namespace Qt::StringLiterals;

namespace {

struct UserSettings : Practice {};

}  // namespace

TEST_F(UserSettings, SubTablesAreSharedUntilEachUserHasHisOwn) {
    EXPECT_TRUE(db.UpdateSubTables(0, u"tblMain"_s, u"Визиты"_s));
    EXPECT_EQ(db.GetSubTables(7, u"tblMain"_s), u"Визиты");
    // User 7 gets a list of his own that is empty. It is stored as a single space, because a
    // missing row would mean that he follows the shared list.
    EXPECT_TRUE(db.UpdateSubTables(7, u"tblMain"_s, {}, true));
    EXPECT_EQ(Stored(u"7.tblMain.SubTables"_s), u" ") << "a list without sub-tables is a list";
    EXPECT_EQ(db.GetSubTables(7, u"tblMain"_s), QString());
    EXPECT_EQ(db.GetSubTables(8, u"tblMain"_s), u"Визиты") << "nobody gave him another list";
    // With false the lists are shared again, so the empty list of user 7 must no longer count.
    EXPECT_TRUE(db.UpdateSubTables(7, u"tblMain"_s, u"Оплата"_s, false));
    EXPECT_EQ(db.GetSubTables(8, u"tblMain"_s), u"Оплата");
    EXPECT_EQ(db.GetSubTables(7, u"tblMain"_s), u"Оплата") << "all share one list again";
}

TEST_F(UserSettings, TheFirstPersonalListTakesNobodysSubTablesAway) {
    // In older databases the administrator's own list serves all.
    db.StoreOwnSetting(u"%1.tblMain.SubTables"_s.arg(db.AdminUserID()), u"Визиты"_s);
    db.StoreSubTables(7, u"tblMain"_s, u"Оплата"_s, true);
    EXPECT_EQ(db.GetSubTables(8, u"tblMain"_s), u"Визиты");
}

TEST_F(UserSettings, StatusBarPanelsDependOnUsersAndScreen) {
    EXPECT_EQ(db.GetStatusBarPanels(0, false), u"1 1 1 1 0 1 0 1");
    // With the second argument set, the fourth and eighth panels go off. Multiuser work then turns
    // on the fifth.
    EXPECT_EQ(db.GetStatusBarPanels(0, true), u"1 1 1 0 0 1 0 0");
    db.SetMultiuserOn(true);
    EXPECT_EQ(db.GetStatusBarPanels(0, true), u"1 1 1 0 1 1 0 0");
    db.SetUser({.id = 7});
    db.StoreSetting(u"7.StatusBarPanels"_s, u"0 0"_s);
    // The 0 asks for the current user, here 7, whose own text is returned as it stands without
    // being filled up to eight flags.
    EXPECT_EQ(db.GetStatusBarPanels(0, true), u"0 0");
}

TEST_F(UserSettings, LinkButtonsOfATableStandInOneSetting) {
    const struct {
        QString field;
        int button;
        QString stored;
    } steps[] = {
        {u"WebSite"_s, 2, u"WebSite=2"_s},     {u"Site"_s, 1, u"WebSite=2 Site=1"_s},
        {u"Site"_s, 3, u"WebSite=2 Site=3"_s}, {u"Gone"_s, 0, u"WebSite=2 Site=3"_s},
        {u"WebSite"_s, 0, u"Site=3"_s},        {u"Site"_s, 0, {}},
    };
    // Each step builds on the text the last one left, so their order matters. Button 0 removes a
    // field, and removing the last one removes the row. Site must not be found inside WebSite, nor
    // Sit inside Site.
    for (const auto& step : steps) {
        EXPECT_TRUE(db.UpdateLinkButton(u"tblMain"_s, step.field, step.button));
        EXPECT_EQ(Stored(u"tblMain.LinkButtons"_s), step.stored);
        EXPECT_EQ(db.GetLinkButton(u"tblMain"_s, step.field), step.button);
        EXPECT_EQ(db.GetLinkButton(u"tblMain"_s, u"Sit"_s), 0);
    }
}

TEST_F(UserSettings, ConstantsOfTheUsersComeBeforeTheBuiltInOnes) {
    // The clock stands still while this object lives, which gives the date and time constants
    // known texts.
    const Values::ClockForTests clock(QDateTime(QDate(2025, 3, 5), QTime(9, 7), Qt::UTC));
    db.SetUser({.id = 7, .name = u"Анна"_s, .role = {}});
    EXPECT_EQ(db.UserRole(), u"Пользователь");
    // The pairs are separated by a tilde and split at the bar. The user's own ВРЕМЯ hides the
    // built-in constant of that name, while TIME still gives 09:07.
    db.StoreSetting(u"Constants"_s, u"Клиника|Ржев, Ленина 5~ВРЕМЯ|утро"_s);
    const struct {
        QString name;
        QString value;
    } cases[] = {
        {u"[клиника]"_s, u"Ржев, Ленина 5"_s},
        {u"время"_s, u"утро"_s},
        {u"currentuser"_s, u"Анна"_s},
        {u"Текущий пользователь"_s, u"Анна"_s},
        {u"CurrentUserID"_s, u"7"_s},
        {u"currentuserid"_s, u"-"_s},
        {u"[Текущая дата]"_s, u"05.03.2025"_s},
        {u"TIME"_s, u"09:07"_s},
        {u"дата и время"_s, u"05.03.2025 09:07"_s},
        {u"[[DATE]]"_s, u"-"_s},
    };
    for (const auto& each : cases)
        EXPECT_EQ(db.GetGlobalConstant(each.name, u"-"_s), each.value) << each.name.toStdString();
}
