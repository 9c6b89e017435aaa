/*
 * Puts the menu, the tabs and the status bar into one window and connects their clicks with the
 * tab functions and context menus. Closing takes two passes: the close box is refused but starts
 * `ExitApp`, and the shutdown later calls `End`, which closes the window for good.
 */
#include "app/frmmain.h"

#include "app/exitapp.h"
#include "app/program.h"
#include "app/statusline.h"
#include "app/tabs.h"
#include "commands/barmenus.h"
#include "ui/controls/find.h"
#include "ui/windows/loadedwindows.h"
#include "util/product.h"

#include <QVBoxLayout>

using namespace Qt::StringLiterals;

frmMain::frmMain()
    : mnuMain(Named<MainMenu>("mnuMain")),
      sstMain(Named<MainTabs>("sstMain")),
      staMain(Named<StatusBar>("staMain")) {
    setWindowTitle(ProductTitle + u" (%1)"_s.arg(ProductVersion));
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->setMenuBar(mnuMain);
    rows->addWidget(sstMain, 1);
    rows->addWidget(staMain);
    // The first tab has to exist before index 0 can be given its caption.
    AddTab(*sstMain, u"qdfMain"_s);
    sstMain->setTabText(0, u"Пациенты"_s);
    AddStatusPanels(*staMain);
    connect(sstMain, &MainTabs::Clicked, ShowTab);
    connect(sstMain, &MainTabs::RightClicked, this,
            [this](QPoint globalPoint) { MakeTabsMenu(*sstMain).Show(*sstMain, globalPoint); });
    staMain->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(staMain, &QWidget::customContextMenuRequested, this, [this](QPoint point) {
        MakeStatusBarMenu(*staMain).Show(*staMain, staMain->mapToGlobal(point));
    });
}

// The flag must be set before `Unload`, because `AboutToClose` refuses as long as it is false.
void frmMain::End() {
    m_ended = true;
    Unload();
}

// Commits the tables last, and only if the program is not ending yet. If a table cannot be
// committed, `ExitApp` is not called and the program stays open.
bool frmMain::AboutToClose() {
    if (!m_ended && !Program::Instance().IsEnding() && CommitAllGrids())
        ExitApp(true);
    return m_ended;
}

bool frmMain::KeyDown(QKeyEvent& event) {
    // The modifiers must be exactly Ctrl: with Shift held as well, the key is left to others.
    const bool isNextTab = event.key() == Qt::Key_Tab && event.modifiers() == Qt::ControlModifier;
    if (isNextTab)
        SelectNextMainTab();
    return isNextTab;
}

frmMain& MainWindow() {
    return TheForm<frmMain>();
}
