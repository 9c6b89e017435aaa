/*
 * Checks how the text listing the visible tabs is read, put in order and written again, and whose
 * list a user gets. Parsing accepts table names or captions, line breaks or tildes, and missing
 * flags. The result starts with the main view whatever the text held.
 */
#include "db/settings/visibletabs.h"

#include "db/practice.h"

using namespace Qt::StringLiterals;

namespace {

struct VisibleTabsTest : Practice {};

}  // namespace

TEST_F(VisibleTabsTest, ReadWhatPeopleAndOlderVersionsWrote) {
    // The captions must be stored before parsing, or Визиты and Пациенты could not be traced back
    // to their tables.
    db.StoreSetting(u"tblVisits.Caption"_s, u"Визиты"_s);
    db.StoreSetting(u"qdfMain.Caption"_s, u"Пациенты"_s);
    const struct {
        const char* what;
        QString text;
        QString tabs;
    } cases[] = {
        {"nothing stored", u""_s, u"qdfMain|1"_s},
        {"as written", u"qdfMain|0~tblVisits|1"_s, u"qdfMain|0~tblVisits|1"_s},
        {"lines and stray separators", u"~qdfMain|1\r\ntblVisits|1~"_s, u"qdfMain|1~tblVisits|1"_s},
        {"hidden later ones", u"qdfMain|1~tblVisits|0~tblUsers|1"_s, u"qdfMain|1~tblUsers|1"_s},
        {"main view elsewhere", u"tblVisits|1~qdfMain|1"_s, u"qdfMain|1~tblVisits|1"_s},
        {"main view missing", u"tblVisits|1"_s, u"qdfMain|0~tblVisits|1"_s},
        {"main view twice", u"qdfMain|0~qdfMain|1~tblVisits|1"_s, u"qdfMain|0~tblVisits|1"_s},
        {"captions", u"Визиты|1~Пациенты|1"_s, u"qdfMain|1~tblVisits|1"_s},
        {"caption from before", u"Клиенты|1~Визиты|1"_s, u"qdfMain|1~tblVisits|1"_s},
        {"no flags", u"qdfMain~tblVisits"_s, u"qdfMain|1~tblVisits|1"_s},
    };
    // A hidden tab is dropped unless it is the main view, which stays with 0. An unknown caption
    // in first place is taken for the main view: Клиенты|1 becomes qdfMain|1.
    for (const auto& [what, text, tabs] : cases)
        EXPECT_EQ(VisibleTabs::FromText(text).ToText(), tabs) << what;
}

TEST_F(VisibleTabsTest, OfAUserWithoutOwnAreTheAdministrators) {
    EXPECT_EQ(GetVisibleTabs(), VisibleTabs());
    SaveVisibleTabs({.others = {u"tblVisits"_s}}, db.AdminUserID());
    db.SetUser({.id = 7});
    EXPECT_EQ(GetVisibleTabs().others, QStringList(u"tblVisits"_s));
    // Without a user number the list is saved for the current user 7, and the administrator's must
    // stay as it was.
    EXPECT_TRUE(SaveVisibleTabs({.mainShown = false, .others = {u"tblUsers"_s}}));
    EXPECT_EQ(Stored(u"7.VisibleTabs"_s), u"qdfMain|0~tblUsers|1");
    EXPECT_EQ(GetVisibleTabs(db.AdminUserID()).others, QStringList(u"tblVisits"_s));
}
