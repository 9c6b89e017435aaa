#include "commands/editors/frmstatusbar.h"

#include "commands/statuspanels.h"
#include "db/cdb.h"
#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/controls/statusbar.h"
#include "ui/windows/formposition.h"

#include <QLabel>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

void frmStatusBar::FormOpen(StatusBar& bar) {
    auto* window = new frmStatusBar(bar);
    auto* content = new QVBoxLayout;
    content->addWidget(Named<QLabel>("lblPanels", u"Список панелей:"_s));
    window->lstPanels->setAccessibleName(u"Панели строки состояния"_s);
    content->addWidget(window->lstPanels, 1);
    if (!window->Start(content))
        return;
    window->SetFormMinSize(6460, CDb::Instance().Multiuser() ? 3220 : 3020);
    LoadFormPosition(*window, {.defaultWidth = 6460, .defaultHeight = 4800});
    window->lstPanels->setFocus();
    window->OpenModal();
}

frmStatusBar::frmStatusBar(StatusBar& bar)
    : UserSettingDialog(
          bar.window(),
          {.title = u"Копировать настройки"_s,
           .subject = u"настройки строки-статуса"_s,
           .buttonTip = u"Копировать настройки строки-статуса от одного пользователя к другим"_s}),
      m_bar(bar),
      lstPanels(Named<ListBox>("lstPanels")) {
    setWindowTitle(u"Настройка панелей строки-статуса"_s);
}

void frmStatusBar::ShowSetting(int userId) {
    const StatusPanelFlags flags = GetStatusPanels(userId);
    QList<ListEntry> entries;
    for (const StatusPanel* panel : m_bar.Panels())
        entries += {.text = panel->whatsThis(), .ticked = flags.shown.value(entries.size())};
    lstPanels->SetEntries(entries);
}

void frmStatusBar::StoreSetting(int userId) {
    StatusPanelFlags flags;
    for (const ListEntry& entry : lstPanels->Entries())
        flags.shown += entry.ticked;
    StoreStatusPanels(userId, flags);
}

void frmStatusBar::CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) {
    CopyStatusPanels(sourceUserId, targetUserIds);
}

void frmStatusBar::RefreshProgram() {
    SetVisibilityFromText(m_bar, GetStatusPanels(CDb::Instance().UserID()).ToText());
}
