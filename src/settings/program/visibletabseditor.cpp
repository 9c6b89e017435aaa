#include "settings/program/visibletabseditor.h"

#include "db/allornothing.h"
#include "db/cdb.h"
#include "db/choices.h"
#include "db/host.h"
#include "db/tables/tables.h"
#include "db/users/signin.h"
#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/controls/listbuttons.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "util/messages.h"
#include "util/text/listedtexts.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Returns an empty text when the user cancels or names a table that does not exist.
QString AskForTable() {
    const ListChoice choice{
        .title = u"Добавление вкладки"_s,
        .description =
            u"Выберите таблицу или представление, на основе которой нужно создать основную "
            u"вкладку."_s,
        .label = u"Список таблиц"_s,
        .items = GetTablesCollection({}, TableItem::CaptionAndName, {u"tblSettings"_s}),
        .icon = u"AddTab"_s};
    const QString answer = Host::Installed().ChooseFromList(choice).trimmed();
    const QString table = NameInItem(answer);
    if (answer.isEmpty() || TableExists(table))
        return table;
    Messages::Installed().ShowMessage(u"Таблица \"%1\" в базе данных не найдена!"_s.arg(answer),
                                      Messages::Icon::Critical);
    return {};
}

}  // namespace

VisibleTabsEditor::VisibleTabsEditor()
    : lstVisibleTabs(Named<ListBox>("lstVisibleTabs")),
      cmdVisibleTabsAdd(Named<QPushButton>("cmdVisibleTabsAdd", u"Добавить"_s)),
      cmdVisibleTabsDelete(Named<QPushButton>("cmdVisibleTabsDelete", u"Удалить"_s)),
      cmdVisibleTabsMoveUp(Named<QPushButton>("cmdVisibleTabsMoveUp", u"Наверх"_s)),
      cmdVisibleTabsMoveDown(Named<QPushButton>("cmdVisibleTabsMoveDown", u"Вниз"_s)),
      cmdVisibleTabsSetForAll(Named<QPushButton>("cmdVisibleTabsSetForAll", u"Для всех"_s)) {
    cmdVisibleTabsSetForAll->setToolTip(
        u"Установить текущую настройку видимости вкладок для всех пользователей"_s);
    setFocusProxy(lstVisibleTabs);
    auto* buttons = new QVBoxLayout;
    for (QPushButton* button : {cmdVisibleTabsAdd, cmdVisibleTabsDelete, cmdVisibleTabsMoveUp,
                                cmdVisibleTabsMoveDown, cmdVisibleTabsSetForAll})
        buttons->addWidget(button);
    buttons->addStretch();
    auto* cells = new QGridLayout(this);
    cells->setContentsMargins({});
    cells->addWidget(LabelFor(lstVisibleTabs, u"Показывать вкладки:"_s), 0, 0);
    cells->addWidget(lstVisibleTabs, 1, 0);
    cells->addLayout(buttons, 1, 1);

    connect(lstVisibleTabs, &ListBox::Clicked, this, &VisibleTabsEditor::UpdateButtons);
    connect(cmdVisibleTabsAdd, &QPushButton::clicked, this, &VisibleTabsEditor::Add);
    connect(cmdVisibleTabsDelete, &QPushButton::clicked, this, &VisibleTabsEditor::Delete);
    connect(cmdVisibleTabsSetForAll, &QPushButton::clicked, this, &VisibleTabsEditor::SetForAll);
    for (const ListMove move : {ListMove::Up, ListMove::Down})
        connect(move == ListMove::Up ? cmdVisibleTabsMoveUp : cmdVisibleTabsMoveDown,
                &QPushButton::clicked, this, [this, move] {
                    MoveListItem(*lstVisibleTabs, move);
                    UpdateButtons();
                });
}

void VisibleTabsEditor::ShowTabs(const TabList& tabs, int userId, const QString& userName) {
    m_userId = userId;
    m_userName = userName;
    Fill(tabs, -1);
}

TabList VisibleTabsEditor::Tabs() const {
    TabList tabs;
    for (const ListEntry& entry : lstVisibleTabs->Entries())
        tabs.push_back({entry.data.toString(), entry.ticked});
    return tabs;
}

void VisibleTabsEditor::OfferToAll(bool offered) {
    cmdVisibleTabsSetForAll->setVisible(offered);
}

void VisibleTabsEditor::FocusFirstTab() {
    SetFocusSafe(lstVisibleTabs);
    lstVisibleTabs->SetListIndex(0);
}

bool VisibleTabsEditor::CheckVisibleTabs() {
    return Check(Tabs());
}

bool VisibleTabsEditor::IsOwnList() const {
    return m_userId == CDb::Instance().UserID();
}

void VisibleTabsEditor::Fill(const TabList& tabs, int focused) {
    QList<ListEntry> entries;
    for (const ListedTab& tab : tabs)
        entries += {CDb::Instance().GetTableCaption(tab.table, true), tab.table, tab.shown};
    lstVisibleTabs->SetEntries(entries);
    lstVisibleTabs->SetListIndex(std::min(focused, lstVisibleTabs->count() - 1));
    UpdateButtons();
}

void VisibleTabsEditor::UpdateButtons() {
    // The main tab stays first.
    const int index = lstVisibleTabs->ListIndex();
    cmdVisibleTabsDelete->setEnabled(index > 0);
    cmdVisibleTabsMoveUp->setEnabled(index > 1);
    cmdVisibleTabsMoveDown->setEnabled(index > 0 && index < lstVisibleTabs->count() - 1);
}

bool VisibleTabsEditor::Check(const TabList& tabs) {
    if (std::ranges::any_of(tabs, &ListedTab::shown))
        return true;
    Messages::Installed().ShowMessage(u"Как минимум одна вкладка должна быть показана!"_s,
                                      Messages::Icon::Critical);
    SetFocusSafe(lstVisibleTabs);
    return false;
}

bool VisibleTabsEditor::Store(const TabList& tabs, int focused) {
    // A row that can't be saved must stay in sight.
    if (!Check(tabs) || !Host::Installed().CommitAllGrids() ||
        !AllOrNothing(u"SaveVisibleTabs"_s, [&] { StoreTabList(tabs, {m_userId}); }))
        return false;
    Fill(tabs, focused);
    return true;
}

void VisibleTabsEditor::Add() {
    SetFocusSafe(lstVisibleTabs);
    const QString table = AskForTable();
    if (table.isEmpty())
        return;
    TabList tabs = Tabs();
    auto tab = IsMainTab(table) ? tabs.begin() : std::ranges::find(tabs, table, &ListedTab::table);
    if (tab == tabs.end())
        tab = tabs.insert(tab, {table});
    tab->shown = true;
    if (Store(tabs, int(tab - tabs.begin())) && IsOwnList())
        Q_EMIT OwnTabAdded();
}

void VisibleTabsEditor::Delete() {
    SetFocusSafe(lstVisibleTabs);
    const int index = lstVisibleTabs->ListIndex();
    const QString caption = lstVisibleTabs->item(index)->text();
    if (!Messages::Installed().AskYesNo(
            IsOwnList()
                ? u"Удалить вкладку \"%1\"?"_s.arg(caption)
                : u"Удалить вкладку \"%1\" у пользователя \"%2\"?"_s.arg(caption, m_userName)))
        return;
    TabList tabs = Tabs();
    tabs.erase(tabs.begin() + index);
    if (Store(tabs, index) && IsOwnList())
        Q_EMIT OwnTabDeleted();
}

void VisibleTabsEditor::SetForAll() {
    Messages& messages = Messages::Installed();
    SetFocusSafe(lstVisibleTabs);
    if (!CheckVisibleTabs() ||
        !messages.AskYesNo(
            u"Установить текущую настройку видимости вкладок для всех пользователей?"_s))
        return;
    std::vector<int> userIds;
    const auto store = [&] {
        for (const Account& account : GetAllAccounts())
            userIds.push_back(account.id);
        StoreTabList(Tabs(), userIds);
    };
    if (AllOrNothing(u"frmSettings.cmdVisibleTabsSetForAll_Click"_s, store))
        messages.ShowMessage(
            u"Текущая настройка видимости вкладок была успешно установлена для всех %1 "
            u"пользователей."_s.arg(userIds.size()),
            Messages::Icon::Information);
}
