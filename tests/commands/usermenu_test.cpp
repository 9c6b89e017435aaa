/*
 * Tests how a user's menu is read from text, built from the tables and reports of the database,
 * brought up to date and greyed by role. UpdateMenu stores a menu in the setting "1.Menu", where 1
 * is the user's id, and GetUserMenu reads it, adapts it to the database and stores what it had to
 * change. The tests compare the line that Shown makes of a single menu.
 */
#include "commands/usermenu.h"

#include "db/practice.h"

using namespace Qt::StringLiterals;

namespace {

/// What a user sees of one menu: "(greyed)" items, "-" separators, hidden ones left out.
QString Shown(const MenuRecords& menu, const QString& title) {
    QStringList items;
    for (const MenuItemRecord& item : menu) {
        if (item.IsItemOf(title) && item.visible)
            items += item.enabled ? item.caption : u'(' + item.caption + u')';
    }
    return items.join(u' ');
}

}  // namespace

struct UserMenu : Practice {
    UserMenu() {
        db.StoreTableCaption(u"tblMain"_s, u"Пациенты"_s, true);
        db.StoreTableCaption(u"tblVisits"_s, u"Визиты"_s);
        db.StoreTableCaption(u"tblUsers"_s, u"Врачи"_s);
    }

    // Number 5 gives the setting "Report5"; the menu takes the caption from the title element
    // inside.
    void StoreReport(const QString& number, const QString& title) {
        db.StoreSetting(
            u"Report"_s + number,
            u"<frmReport>\n<txtReportTitle>%1</txtReportTitle>\n</frmReport>"_s.arg(title));
    }

    const CDb::User guest{1, u"Гость"_s, u"Гость"_s};
    const CDb::User anna{2, u"Анна"_s, u"Администратор"_s};
};

TEST_F(UserMenu, TextsOfOlderProgramsAreRead) {
    const MenuRecords menu = MenuFromText(u"mnuFile|1~mnuFileItems1|True|0|Выход|EndApp||more"_s);
    // Records may be split by "~" and flags may be "True". Fields that are absent become 0 or
    // empty, the surplus "more" is dropped, and writing always gives six fields a line.
    EXPECT_EQ(MenuToText(menu), u"mnuFile|1|0|||\r\nmnuFileItems1|1|0|Выход|EndApp|"_s);
}

TEST_F(UserMenu, TheDefaultOneListsWhatTheDatabaseHolds) {
    StoreReport(u"12"_s, u"Сводка"_s);
    StoreReport(u"5"_s, u"Долги | итог"_s);
    const MenuRecords menu = GetDefaultMenu(CDb::guestRole.toString());
    EXPECT_EQ(Shown(menu, u"mnuTables"_s),
              u"Визиты Пациенты Врачи - (Добавить таблицу...) (Удалить таблицу...)"_s);
    // The "|" of the title became a space, since it separates the fields of the stored text.
    EXPECT_EQ(Shown(menu, u"mnuReports"_s),
              u"Долги   итог Сводка - (Добавить отчет...) (Удалить отчет...)"_s);
    EXPECT_TRUE(Shown(menu, u"mnuService"_s).startsWith(u"(Рассылка...) Поиск дублей..."));
    EXPECT_EQ(MenuFromText(MenuToText(menu)), menu);

    GetUserMenu();
    EXPECT_EQ(Stored(u"1.Menu"_s), QString()) << "nobody changed anything";
}

TEST_F(UserMenu, TablesAndReportsAreBroughtUpToDate) {
    StoreReport(u"1"_s, u"Первый"_s);
    StoreReport(u"10"_s, u"Десятый"_s);
    UpdateMenu(
        MenuFromText(uR"(mnuTables|1|1|Таблицы||
mnuTablesItems1|1|1|Блокнот|OpenFile|notes.txt
mnuTablesItems2|1|1|Старое имя|OpenTable|tblMain
mnuTablesItems3|1|1|Нет такой|OpenTable|tblGone
mnuTablesItems4|0|1|Визиты|OpenTable|tblVisits
mnuTablesItems5|1|0|Визиты|OpenTable|tblVisits
mnuTablesItems6|1|1|-||
mnuTablesItems7|1|1|Новая|AddTable|
mnuTablesItems8|1|1|Врачи|OpenTable|tblUsers
mnuReports|1|1|Отчеты||
mnuReportsItems1|1|1|Десятый|OpenReport|Report10)"_s));
    const MenuRecords menu = GetUserMenu();
    // The caption of tblMain is renewed, the item of the missing tblGone is dropped, and order,
    // hidden and greyed states are kept.
    EXPECT_EQ(Shown(menu, u"mnuTables"_s), u"Блокнот Пациенты (Визиты) - Новая Врачи"_s);
    EXPECT_EQ(Shown(menu, u"mnuReports"_s),
              u"Десятый Первый - Добавить отчет... Удалить отчет..."_s);
    EXPECT_EQ(menu.at(2).parameter, u"tblMain"_s);
    // With the tblGone item gone, index 3 falls on a former tblVisits item.
    EXPECT_EQ(menu.at(3).parameter, u"qdfMain"_s) << "the view stands for its table";
    EXPECT_EQ(Stored(u"1.Menu"_s), MenuToText(menu));
    // A second call finds nothing left to change.
    EXPECT_EQ(GetUserMenu(), menu);
}

TEST_F(UserMenu, TheAdministratorsOneIsGreyedForOthers) {
    db.SetUser(anna);
    MenuRecords menu = GetDefaultMenu(anna.role);
    // The title is no item of its own menu, so it goes too and index 6 counts items alone.
    menu.removeIf([](const MenuItemRecord& item) { return !item.IsItemOf(u"mnuService"_s); });
    menu[6].caption = u"Моё меню"_s;
    UpdateMenu(menu);

    db.SetUser(guest);
    // The guest has stored nothing yet, so he gets the administrator's menu, with this item
    // greyed.
    EXPECT_TRUE(Shown(GetUserMenu(), u"mnuService"_s).contains(u"(Моё меню)"));
    EXPECT_TRUE(Stored(u"1.Menu"_s).contains(u"|1|0|Моё меню|SetMenu|")) << "his copy";

    db.SetUser(anna);
    EXPECT_TRUE(Shown(GetUserMenu(guest.id), u"mnuService"_s).contains(u"(Моё меню)"));
    EXPECT_FALSE(Shown(GetUserMenu(), u"mnuService"_s).contains(u"(Моё меню)"));

    // An empty menu clears the stored one.
    UpdateMenu({}, guest.id);
    EXPECT_EQ(Stored(u"1.Menu"_s), QString());
}
