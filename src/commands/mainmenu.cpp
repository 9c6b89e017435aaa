/*
 * Shows the stored menu records as the menu bar and runs the command of a chosen item.
 * ReviewMenuItems gets the records of the user, or cuts the current ones down while no database is
 * open, and LoadMenu then fills each menu from them. LoadItem keeps the command and parameter as
 * tags of the action, where Run finds them on a click. The records tell what a user wants to see,
 * while the command table and the kind of database decide what is offered.
 */
#include "commands/mainmenu.h"

#include "commands/commandtable.h"
#include "commands/usermenu.h"
#include "db/cdb.h"
#include "ui/boxes/messagebox.h"
#include "ui/looks/tags.h"
#include "ui/menus/menuarray.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

/// Some items are known by their captions: older menus name no command for them, or another one.
QString CommandOf(const MenuItemRecord& item) {
    // The access key may stand anywhere in the caption, so "&Справка" has to match as well.
    const QString caption = QString(item.caption).remove(u'&');
    if (caption == u"Справка")
        return u"OpenHelp"_s;
    if (caption == u"Страница программы в Интернет")
        return u"OpenSite"_s;
    if (caption == u"О программе...")
        return u"About"_s;
    // Here a command named in the record wins, unlike with the three captions above.
    if (caption == u"Открыть базу данных..." && item.command.isEmpty())
        return u"OpenDb"_s;
    return item.command;
}

/// Returns the text as it is shown: "&Файл" is "Файл", and "A && B" is "A & B".
QString ShownText(const QAction& item) {
    static const QRegularExpression mark(u"&(.)"_s);
    return item.text().replace(mark, u"\\1"_s);
}

// Takes what LoadItem left in the tags. An item without a command is still shown, and choosing it
// tells the user what to set up.
void Run(const QAction* item) {
    const QString caption = ShownText(*item);
    const QString command = GetTagValue(item, u"Command"_s);
    if (!command.isEmpty())
        return RunCommand(command, {GetTagValue(item, u"Parameter"_s), caption});
    MsgBox({.text = u"Для пункта меню \"%1\" не определена команда! Войдите в настройки основного "
                    "меню и задайте команду."_s.arg(caption),
            .icon = QMessageBox::Critical});
}

/// What lists or changes its contents can't be used until one is open.
void LeaveWhatNeedsNoDatabase(MenuRecords& menu) {
    // The settings hold the connection string, which may be the reason why nothing is open.
    static const QStringList usable{u"OpenDb"_s, u"NewProgramExample"_s, u"EndApp"_s,
                                    u"Settings"_s};
    // Only the items go, not the titles. LoadMenu hides a menu that has no items left.
    menu.removeIf([](const MenuItemRecord& record) {
        return record.IsItemOf(u"mnuTables"_s) || record.IsItemOf(u"mnuReports"_s);
    });
    for (MenuItemRecord& record : menu) {
        // "&=" only takes away: an item that the record disables stays disabled even if its
        // command is usable.
        if (record.IsItemOf(u"mnuFile"_s) || record.IsItemOf(u"mnuService"_s))
            record.enabled &= usable.contains(CommandOf(record), Qt::CaseInsensitive);
    }
}

// Items that fail this test are left out of the menu, not greyed.
bool AppliesToDatabase(const MenuItemRecord& record) {
    CDb& db = CDb::Instance();
    if (record.Runs(u"ChangeUser"_s))
        return db.Multiuser();
    const bool needsFile = record.Runs(u"CompactDb"_s) || record.Runs(u"CreateReplica"_s) ||
                           record.Runs(u"Synchronize"_s);
    return !needsFile || db.DbEngine() == Engine::File;
}

/// Users mark the access keys of their own items with "&". In the name of a table or report it is a
/// letter like any other.
QString CaptionOf(const MenuItemRecord& record) {
    const bool isName = (record.IsItemOf(u"mnuTables"_s) && record.Runs(u"OpenTable"_s)) ||
                        (record.IsItemOf(u"mnuReports"_s) && record.Runs(u"OpenReport"_s));
    // Qt shows "&&" as one "&", so a table called "R&D" needs "R&&D". Without this the "&" would
    // vanish and D would become the access key.
    return isName ? QString(record.caption).replace(u'&', u"&&"_s) : record.caption;
}

void LoadItem(QMenu& menu, const MenuItemRecord& record) {
    const QString command = CommandOf(record);
    // An empty command passes, because separators have none and an unfinished item must stay
    // visible. A command that fails CanRunCommand removes the item, while one that fails
    // MayRunCommand only disables it.
    const bool isOffered = command.isEmpty() || CanRunCommand(command);
    if (!record.visible || !isOffered || !AppliesToDatabase(record))
        return;
    QAction* item = AddMenuArrayItem(
        menu, {.caption = CaptionOf(record), .enabled = record.enabled && MayRunCommand(command)});
    // Separators can't be chosen and need no tags.
    if (!item || item->isSeparator())
        return;
    SetTagValue(item, u"Command"_s, command);
    SetTagValue(item, u"Parameter"_s, record.parameter);
}

void LoadMenu(QMenu& menu, const MenuRecords& records) {
    ResetMenuArray(menu);
    // A menu whose title has no record is shown.
    bool visible = true;
    for (const MenuItemRecord& record : records) {
        if (record.IsItemOf(menu.objectName())) {
            LoadItem(menu, record);
        } else if (record.name == menu.objectName()) {
            visible = record.visible;
            menu.menuAction()->setEnabled(record.enabled);
            // The other titles keep the captions that the constructor gave them, whatever their
            // records say.
            if (record.name == MenuTitles().last().name)
                menu.setTitle(record.caption);
        }
    }
    GetLastVisibleMenuItem(menu, true);
    // Must follow the loop, since only now is it known whether any item was added.
    menu.menuAction()->setVisible(visible && !menu.isEmpty());
}

}  // namespace

MainMenu::MainMenu(QWidget* parent) : QMenuBar(parent) {
    for (const auto& [name, caption] : MenuTitles()) {
        QMenu* menu = addMenu(caption);
        menu->setObjectName(name);
        // Connected once to the menu and not to its actions, so items that LoadMenu adds later
        // need no connection of their own.
        connect(menu, &QMenu::triggered, this, Run);
        m_menus += menu;
    }
    // Gives ReviewMenuItems something to cut down when no database is open. With an open one it is
    // replaced at once.
    m_records = GetDefaultMenu(CDb::Instance().UserRole());
    ReviewMenuItems();
}

void MainMenu::ReviewMenuItems() {
    if (CDb::Instance().IsOpen())
        m_records = GetUserMenu();
    else
        LeaveWhatNeedsNoDatabase(m_records);
    for (QMenu* menu : m_menus)
        LoadMenu(*menu, m_records);
}

void MainMenu::EnableAllMainMenu() {
    // This also enables a menu that its title record disables. The recorded state returns with the
    // next ReviewMenuItems.
    for (const QMenu* menu : m_menus)
        menu->menuAction()->setEnabled(true);
}

void MainMenu::DisableAllMainMenu(const QString& exceptMenu) {
    for (const QMenu* menu : m_menus) {
        if (menu->objectName() != exceptMenu)
            menu->menuAction()->setEnabled(false);
    }
}
