/*
 * Builds, reads and stores the menus of users. Reading tries three sources in turn: the user's own
 * setting, the administrator's, and a default made from the table of items below. The menu then
 * goes through `ReviewListedObjects`, which brings its tables and reports up to date. Storing for
 * a user ends in `UpdateMenu`, with a check of rights in `StoreUserMenu` before it; copying first
 * makes sure that the source has a setting and then leaves the rest to `CopyUserSettings`.
 */
#include "commands/usermenu.h"

#include "commands/commandtable.h"
#include "commands/listedobjects.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/settings/rereading.h"
#include "db/settings/settingscopy.h"
#include "db/users/rights.h"

using namespace Qt::StringLiterals;

namespace {

// `menu` must equal a name in `MenuTitles`, or the item gets into no menu. Items of one menu keep
// the order of the array, and dividers have only a caption.
struct DefaultItem {
    QStringView menu;
    QStringView caption;
    QStringView command = {};
    UsableBy usableBy = UsableBy::Everyone;
    bool visible = true;
};

constexpr DefaultItem defaultItems[] = {
    {u"mnuFile", u"Создать базу данных...", u"NewDb"},
    {u"mnuFile", u"Открыть базу данных...", u"OpenDb"},
    {u"mnuFile", u"Очистить базу данных...", u"ClearDb"},
    {u"mnuFile", u"-"},
    {u"mnuFile", u"Создать резервную копию...", u"BackupDb"},
    {u"mnuFile", u"Восстановить резервную копию...", u"RestoreDb"},
    {u"mnuFile", u"Сжать текущую базу данных...", u"CompactDb", UsableBy::Administrators},
    {u"mnuFile", u"-"},
    {u"mnuFile", u"Импорт...", u"Import"},
    {u"mnuFile", u"-"},
    {u"mnuFile", u"Создать реплику...", u"CreateReplica", UsableBy::Administrators},
    {u"mnuFile", u"Синхронизация...", u"Synchronize", UsableBy::Administrators},
    {u"mnuFile", u"-"},
    {u"mnuFile", u"Новый экземпляр программы", u"NewProgramExample"},
    {u"mnuFile", u"Смена пользователя...", u"ChangeUser"},
    {u"mnuFile", u"Выход", u"EndApp"},

    {u"mnuService", u"Рассылка...", u"Mailing", UsableBy::AllButGuests},
    {u"mnuService", u"Поиск дублей...", u"FindDuplicates"},
    {u"mnuService", u"Удалить дубли...", u"DeDuplicate", UsableBy::Administrators, false},
    {u"mnuService", u"Сканировать папку...", u"OpenScanPath"},
    {u"mnuService", u"Групповое обновление...", u"BulkUpdate", UsableBy::Administrators},
    {u"mnuService", u"Настройка напоминаний...", u"RemindRools", UsableBy::Administrators},
    {u"mnuService", u"Настройка меню...", u"SetMenu", UsableBy::Administrators},
    {u"mnuService", u"-"},
    {u"mnuService", u"Папка с документами", u"OpenDocumentsFolder"},
    {u"mnuService", u"Папка с шаблонами документов", u"OpenTemplatesFolder"},
    {u"mnuService", u"-"},
    {u"mnuService", u"Глобальные константы...", u"ShowGlobalConstants", UsableBy::Administrators},
    {u"mnuService", u"Настройки...", u"Settings"},

    {u"mnuHelp", u"Справка", u"OpenHelp"},
    {u"mnuHelp", u"Страница программы в Интернет", u"OpenSite"},
    {u"mnuHelp", u"-"},
    {u"mnuHelp", u"О программе...", u"About"},
};

/// In a menu that was made for an administrator, others see these greyed.
const QStringList administratorCommands{
    u"NewDb"_s,         u"ClearDb"_s,     u"BackupDb"_s,
    u"RestoreDb"_s,     u"CompactDb"_s,   u"Import"_s,
    u"CreateReplica"_s, u"Synchronize"_s, u"AddTable"_s,
    u"DeleteTable"_s,   u"AddReport"_s,   u"DeleteReport"_s,
    u"DeDuplicate"_s,   u"BulkUpdate"_s,  u"RemindRools"_s,
    u"OpenScanPath"_s,  u"SetMenu"_s,     u"ShowGlobalConstants"_s};

/// Administrators put what they like there.
void AddUserMenu(MenuRecords& menu, const QString& title) {
    // The last record must be the menu's own title at this point, since it is hidden by position
    // and not by name. The three items after it start out hidden and disabled too.
    menu.last().visible = menu.last().enabled = false;
    for (const QString& number : {u"1"_s, u"2"_s, u"3"_s})
        menu += {.name = title + u"Items"_s + number,
                 .visible = false,
                 .enabled = false,
                 .caption = u"Пользовательский пункт "_s + number,
                 .command = u"OpenFile"_s};
}

QString SettingOf(int userId) {
    return QString::number(userId) + u".Menu"_s;
}

QString RoleOf(int userId) {
    CDb& db = CDb::Instance();
    if (userId == db.UserID())
        return db.UserRole();
    return Quietly(QString(), [&] {
        return db.Con()
            .QueryValue(u"SELECT UserRole FROM tblUsers WHERE ID = %1"_s.arg(userId))
            .toString();
    });
}

}  // namespace

MenuRecords GetDefaultMenu(const QString& role) {
    MenuRecords menu;
    for (const auto& [title, caption] : MenuTitles()) {
        menu += {.name = title, .caption = QString(caption).remove(u'&')};
        int number = 0;
        for (const DefaultItem& item : defaultItems) {
            // Dividers are counted too. For "mnuFile" the first "-" becomes "mnuFileItems4" and
            // the backup command "mnuFileItems5", so inserting an item renumbers those below it.
            if (item.menu == title)
                menu += {.name = title + u"Items"_s + QString::number(++number),
                         .visible = item.visible,
                         .enabled = IsUsable(item.usableBy, role),
                         .caption = item.caption.toString(),
                         .command = item.command.toString()};
        }
    }
    AddUserMenu(menu, MenuTitles().last().name);
    // Whether this changed anything doesn't matter here, since a default menu isn't stored.
    ReviewListedObjects(menu, role == CDb::administratorRole);
    return menu;
}

MenuRecords GetDefaultMenuOf(int userId) {
    return GetDefaultMenu(RoleOf(userId));
}

MenuRecords GetUserMenu(int userId) {
    CDb& db = CDb::Instance();
    const int id = userId ? userId : db.UserID();
    const QString role = RoleOf(id);
    const bool isAdministrator = role == CDb::administratorRole;
    const QString own = db.GetDbSetting(SettingOf(id));
    // If user 5 has no text of his own, the administrator's is read. If that gives no menu either,
    // the default for the user's role is returned and nothing is stored.
    MenuRecords menu =
        MenuFromText(own.isEmpty() ? db.GetDbSetting(SettingOf(db.AdminUserID())) : own);
    if (menu.isEmpty())
        return GetDefaultMenu(role);
    for (MenuItemRecord& item : menu) {
        // Only a borrowed menu is greyed here. The user's own keeps the states that it was stored
        // with.
        if (own.isEmpty() && !isAdministrator &&
            administratorCommands.contains(item.command, Qt::CaseInsensitive))
            item.enabled = false;
    }
    // Storing a borrowed menu makes it the user's own, greyed items included. From then on,
    // changes of the administrator's menu no longer reach him unless his setting is emptied.
    if (ReviewListedObjects(menu, isAdministrator))
        UpdateMenu(menu, id);
    return menu;
}

// Makes no check of rights, since `GetUserMenu` calls it for ordinary users as well.
bool UpdateMenu(const MenuRecords& menu, int userId) {
    CDb& db = CDb::Instance();
    return db.UpdateDbSetting(SettingOf(userId ? userId : db.UserID()), MenuToText(menu));
}

void StoreUserMenu(int userId, const MenuRecords& menu) {
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    CDb::Instance().RefreshDictionary();
    // `UpdateMenu` reports failure by its result, which `Require` turns into an exception.
    Require(UpdateMenu(menu, userId));
}

void CopyUserMenu(int sourceUserId, const std::vector<int>& targetUserIds) {
    CDb& db = CDb::Instance();
    // All steps share this transaction, so an error in one of them leaves neither a new source
    // setting nor half of the copies behind.
    Transaction transaction(db.Con());
    RereadSettings();
    // A source who follows the administrator's or the default menu has no setting to copy yet.
    StoreUserMenu(sourceUserId, GetUserMenu(sourceUserId));
    CopyUserSettings(sourceUserId, targetUserIds, u"Menu"_s);
    transaction.Commit();
}
